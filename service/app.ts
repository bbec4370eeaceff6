import { Api } from './api'
import { openDatabase } from './database'
import { answerSignIn } from './routes/signIn'
import { seed } from './seed/seed'

/** The whole service over one database file; ":memory:" gives one that ends with the process. */
export function createService({ file }: { file: string }) {
  const db = openDatabase(file)
  db.atomically(() => seed(db))
  const api = new Api(db)
  api.get('/health', () => ({ status: 'ok' }), { open: true })
  for (const answer of [answerSignIn]) answer(api)
  return { fetch: api.fetch, close: db.close }
}
export type Service = ReturnType<typeof createService>
