import { type AccountFields, describeUser, openSession, passwordFits } from '../accounts'
import type { Api, Ask } from '../api'
import { refuse } from '../refusal'

const text = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

function signIn({ db, body }: Ask, account: Parameters<typeof describeUser>[1]) {
  const device = {
    device_id: text(body.device_id),
    device_name: text(body.device_name),
    platform: text(body.platform),
  }
  return { token: openSession(db, account.id, device), user: describeUser(db, account) }
}

export function answerSignIn(api: Api) {
  api.post(
    '/independent/login-by-id',
    (ask) => {
      const id = text(ask.body.id)
      const account = /^1\d{10}$/.test(id)
        ? ask.db.first<AccountFields>('account', { phone: id })
        : ask.db.get<AccountFields>('account', Number(id))
      if (!account || !passwordFits(String(ask.body.password ?? ''), account.password))
        refuse('账号或密码不正确')
      return signIn(ask, account)
    },
    { open: true },
  )
}
