import { type AccountFields, hashPassword, newShareCode } from '../accounts'
import type { Database } from '../database'
import { DEMO_ACCOUNTS, demoPassword } from '../settings'

export const NEW_ACCOUNT: AccountFields = {
  username: '',
  nickname: '',
  phone: null,
  password: null,
  need_change_password: false,
  admin_role: null,
  factory_id: null,
  factory_role: null,
  permissions: [],
  share_code: '',
  salary_type: 'piece',
  daily_salary: null,
  monthly_salary: null,
  hourly_rate: null,
  full_attendance_enabled: false,
  full_attendance_days: 26,
  full_attendance_bonus: 0,
  skill_tags: [],
  username_changed_count: 0,
}

/** Fills an empty database with the demonstration's people and their work. */
export function seed(db: Database) {
  if (db.first('account')) return
  const factory = db.insert('factory', { name: '宏达五金厂' })
  const password = hashPassword(demoPassword())
  for (const person of DEMO_ACCOUNTS) {
    const role = 'role' in person ? person.role : null
    db.insert<AccountFields>('account', {
      ...NEW_ACCOUNT,
      username: person.name,
      nickname: person.name,
      phone: person.phone,
      password,
      admin_role: person.phone === '13800000009' ? 'super_admin' : null,
      factory_id: role && factory.id,
      factory_role: role,
      share_code: newShareCode(),
    })
  }
}
