import type { ValidationErrors } from '@/ui/forms/faults'
import { readDecimal, readTyped } from '@/core/format/typedNumber'
import type { NewAccount, NewFactoryAccount, SalaryType } from '@/core/model/user'

export type RegisterMode = 'personal' | 'factory'

/** Returns an empty registration form. Both modes share phone, code and password. */
export const newRegistration = () => ({
  phone: '',
  code: '',
  password: '',
  agreed: false,
  // Personal account
  username: '',
  salaryType: undefined as SalaryType | undefined,
  monthlySalary: '',
  dailySalary: '',
  /** Code of the factory that the worker joins. */
  inviteCode: '',
  /** Code of the user who recommended the application. */
  referralCode: '',
  // New factory
  name: '',
  factoryName: '',
  industry: '',
  scale: '',
  address: '',
  contactPhone: '',
})
export type Registration = ReturnType<typeof newRegistration>

export const INDUSTRIES = [
  '板材加工',
  '食品加工',
  '五金机械',
  '服装制衣',
  '屠宰加工',
  '综合加工',
  '其他行业',
].map((name) => ({ value: name, title: name }))

export const SALARY_MODES: { value: SalaryType; title: string; subtitle: string }[] = [
  { value: 'piece', title: '计件', subtitle: '按产品数量计算' },
  { value: 'monthly', title: '月薪', subtitle: '按月固定工资' },
  { value: 'daily', title: '日薪', subtitle: '按天固定工资' },
]

const PHONE_DIGITS = 11
/** Whether the phone number is long enough. Only the service checks its digits. */
export const hasCompletePhone = ({ phone }: Registration) => phone.length >= PHONE_DIGITS

function passwordFault(password: string) {
  if (password.length < 8) return '密码长度不能少于8位'
  return !(/[a-z]/i.test(password) && /\d/.test(password)) && '密码必须包含字母和数字'
}

/** Whether the typed password doesn't meet the rules. False while it is empty. */
export const hasWeakPassword = ({ password }: Registration) => Boolean(password && passwordFault(password))

/**
 * Validates the registration form: returns an error text for each wrong field, and false for valid ones.
 * All fields about the factory and the pay are optional.
 */
export function registrationFaults(mode: RegisterMode, entry: Registration): ValidationErrors<Registration> {
  const { salaryType, monthlySalary, dailySalary } = entry
  const isPersonal = mode === 'personal'
  return {
    agreed: !entry.agreed && '请先阅读并同意隐私政策和用户协议',
    ...(isPersonal ? { username: !entry.username && '请输入显示名' } : { name: !entry.name && '请输入姓名' }),
    phone: !hasCompletePhone(entry) && (entry.phone || isPersonal ? '请输入正确的手机号' : '请输入手机号'),
    code: entry.code.length < 4 && '请输入短信验证码',
    password: passwordFault(entry.password),
    // The wage is optional, but one that can't be read must not be dropped silently.
    ...(isPersonal && {
      monthlySalary: salaryType === 'monthly' && Number.isNaN(readTyped(monthlySalary)) && '请输入月薪金额',
      dailySalary: salaryType === 'daily' && Number.isNaN(readTyped(dailySalary)) && '请输入日薪金额',
    }),
  }
}

/** Returns null if the wage was left out. */
const yuan = (typed: string) => readDecimal(typed) ?? null

export const personalBody = (entry: Registration): NewAccount => ({
  username: entry.username,
  phone: entry.phone,
  password: entry.password,
  salary_type: entry.salaryType ?? 'piece',
  sms_code: entry.code,
  invite_code: entry.inviteCode || undefined,
  referral_code: entry.referralCode || undefined,
  monthly_salary: entry.salaryType === 'monthly' ? yuan(entry.monthlySalary) : undefined,
  daily_salary: entry.salaryType === 'daily' ? yuan(entry.dailySalary) : undefined,
})

/** The request body for a new factory with its boss. */
export const factoryBody = (entry: Registration): NewFactoryAccount => ({
  name: entry.name,
  phone: entry.phone,
  password: entry.password,
  sms_code: entry.code,
  factory_name: entry.factoryName || undefined,
  industry: entry.industry || undefined,
  scale: entry.scale || undefined,
  address: entry.address || undefined,
  contact_phone: entry.contactPhone || undefined,
})
