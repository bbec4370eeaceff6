import { type AccountFields, changeAccount, hashPassword, NEW_ACCOUNT, passwordMatches } from '../accounts'
import { addDays, minutesFromNow, today } from '../clock'
import type { Database } from '../database'
import { sendPlatformNotice } from '../routes/messages'
import { DEMO_ACCOUNTS, DEMO_WITHOUT_PHONE, demoPassword } from '../settings'
import { seedConsole } from './console'
import { seedFactory } from './factory'
import { seedFamily } from './family'
import { seedWorker, workerFields } from './worker'

declare module '../database' {
  interface Kinds {
    demonstration: { password: string }
  }
}

/**
 * Fills an empty database with the demonstration's people and their work. Otherwise, only updates their
 * password if the setting has changed.
 */
export function seed(db: Database) {
  if (db.first('account')) return renewPassword(db)
  const joined = { created_at: `${addDays(today(), -800)} 09:00:00` }
  const factory = db.insert('factory', { name: '宏达五金厂', ...joined })
  const { password } = db.insert('demonstration', { password: hashPassword(demoPassword()) })
  const people = DEMO_ACCOUNTS.map((person, index) => {
    const role = 'role' in person ? person.role : null
    return db.insert('account', {
      ...NEW_ACCOUNT,
      ...joined,
      username: person.name,
      nickname: person.name,
      phone: person.phone,
      password,
      need_change_password: 'hasFirstPassword' in person,
      factory_id: role && factory.id,
      factory_role: role,
      opened_by: role === 'boss' ? null : role && factory.id,
      share_code: String(620_200 + index),
      ...(index === 0 && workerFields),
    } satisfies AccountFields & { created_at: string })
  })
  db.insert('account', {
    ...NEW_ACCOUNT,
    ...joined,
    username: DEMO_WITHOUT_PHONE.name,
    nickname: DEMO_WITHOUT_PHONE.name,
    password,
    must_bind_phone: true,
    share_code: '620300',
  })
  seedWorker(db, people[0]!)
  const staff = people.filter(({ factory_id }) => factory_id === factory.id)
  seedFactory(db, factory.id, staff, password)
  seedConsole(db)
  seedFamily(db, [people[0]!, people[2]!, people[5]!])
  // Announcements interrupt the user, so this one isn't shown right at the start.
  sendPlatformNotice(
    db,
    db.find('account').map(({ id }) => id),
    {
      title: '记工更快了',
      content: '计件、计重、日工、小时工都在同一个窗口里记。\n网络不好时再点一次，也只记一笔。',
      target_path: '',
    },
    minutesFromNow(10),
  )
  // No device has loaded any data yet, so none needs these changes.
  db.forgetChanges()
}

/** Applies a changed password setting to all accounts that haven't chosen their own password. */
function renewPassword(db: Database) {
  const before = db.first('demonstration')
  if (!before || passwordMatches(demoPassword(), before.password)) return
  const password = hashPassword(demoPassword())
  for (const { id } of db.find('account', { password: before.password })) changeAccount(db, id, { password })
  db.change('demonstration', before.id, { password })
}
