export const isPhone = (phone: string) => /^1\d{10}$/.test(phone)

/**
 * Normalises a phone number as contacts, chats and keyboards write it: "+86 138-0000-0001" becomes
 * "13800000001". An account number ("#100003") loses its sign. Further digits are cut.
 */
export const cleanPhone = (typed: string) =>
  typed
    .normalize('NFKC')
    .replace(/[^\d+]/g, '')
    .replace(/^(\+86|(00)?86(?=1\d{10}$))/, '')
    .slice(0, 11)

export const phoneError = (phone: string) => !isPhone(phone) && '请输入正确的11位手机号'
/** The error text for an invalid SMS code, or false. */
export const codeError = (code: string) => !/^\d{6}$/.test(code) && '请输入6位验证码'
