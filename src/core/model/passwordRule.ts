/** The rule for new passwords, as shown to users. `validatePassword` checks more than this. */
export const passwordPolicyHint = '8-20位，至少包含字母和数字'

/** Common passwords that fulfil the other rules, but are easily guessed. */
const WEAK_PASSWORDS = new Set(
  `password1 password12 password123 qwerty12 qwerty123 qwer1234 asdf1234 zxcv1234 abcd1234 abc12345 abc123456
  admin123 admin1234 test1234 welcome1 iloveyou1 woaini520`.split(/\s+/),
)

const RULES: Array<[breaks: (password: string) => boolean, message: string]> = [
  [({ length }) => length < 8 || length > 20, '密码长度须为8-20位'],
  [(password) => /\s/.test(password), '密码不能包含空格'],
  [(password) => !/[A-Za-z]/.test(password), '密码必须包含至少一个字母'],
  [(password) => !/\d/.test(password), '密码必须包含至少一个数字'],
  [(password) => WEAK_PASSWORDS.has(password.toLowerCase()), '密码过于简单，请更换为更复杂的密码'],
]

/**
 * Checks a new password. `message` is the first rule that it breaks, or empty. The service applies the same
 * rules.
 */
export function validatePassword(password: unknown): { valid: boolean; message: string } {
  const typed = typeof password === 'string' ? password : ''
  const message = RULES.find(([breaks]) => breaks(typed))?.[1] ?? ''
  return { valid: !message, message }
}

/**
 * The errors by field of a form in which a new password is typed twice; empty or false for a correct field.
 */
export const newPasswordFaults = ({ password, again }: { password: string; again: string }) => ({
  password: validatePassword(password).message,
  again: password !== again && '两次输入的密码不一致',
})
