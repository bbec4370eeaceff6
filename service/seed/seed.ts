import { type AccountFields, NEW_ACCOUNT, hashPassword } from '../accounts'
import { addDays, minutesFromNow, today } from '../clock'
import type { Database } from '../database'
import { DEMO_ACCOUNTS, demoPassword } from '../settings'
import { seedFactory } from './factory'
import { seedWorker, workerFields } from './worker'

/** Fills an empty database with the demonstration's people and their work. */
export function seed(db: Database) {
  if (db.first('account')) return
  const factory = db.insert('factory', { name: '宏达五金厂' })
  const password = hashPassword(demoPassword())
  const joined = { created_at: `${addDays(today(), -200)} 09:00:00` }
  const people = DEMO_ACCOUNTS.map((person, index) => {
    const role = 'role' in person ? person.role : null
    return db.insert('account', {
      ...NEW_ACCOUNT,
      ...joined,
      username: person.name,
      nickname: person.name,
      phone: person.phone,
      password,
      admin_role: person.title === '平台运营' ? 'super_admin' : null,
      factory_id: role && factory.id,
      factory_role: role,
      share_code: `KVR${200 + index}`,
      ...(index === 0 && workerFields),
    } satisfies AccountFields & { created_at: string })
  })
  seedWorker(db, people[0]!)
  const staff = people.filter(({ factory_id }) => factory_id === factory.id)
  seedFactory(db, factory.id, staff, password)
  // Announcements and reminders interrupt; the first look at the application is left in peace.
  db.insert('notice', {
    title: '记工更快了',
    content: '计件、计重、日工、小时工都在同一个窗口里记。\n没有网络也能记，恢复后会自动上传。',
    created_at: minutesFromNow(10),
  })
  // No device has seen anything yet, so there is nothing to tell any of them.
  db.forgetChanges()
}
