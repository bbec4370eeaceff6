export const isPhone = (phone: string) => /^1\d{10}$/.test(phone)

/**
 * A number as contacts, chats and keyboards write it ("+86 138-0000-0001", "#100003", with invisible marks around it)
 * becomes the number that signs in.
 */
export const cleanPhone = (typed: string) =>
  typed
    .normalize('NFKC')
    .replace(/[^\d+]/g, '')
    .replace(/^(\+86|(00)?86(?=1\d{10}$))/, '')
    .slice(0, 11)

export const phoneWrong = (phone: string) => !isPhone(phone) && '请输入正确的11位手机号'
export const codeWrong = (code: string) => !/^\d{6}$/.test(code) && '请输入6位验证码'
