import { Api } from './api'
import { openDatabase } from './database'
import { answerAccountSecurity } from './routes/account'
import { answerAnnual } from './routes/annual'
import { answerAttendance } from './routes/attendance'
import { answerBookkeeping } from './routes/bookkeeping'
import { answerConsole } from './routes/console'
import { answerFactory } from './routes/factory'
import { answerFamily } from './routes/family'
import { answerMessages } from './routes/messages'
import { answerProviderSignIn } from './routes/otherMakers'
import { answerFormerOwnPay } from './routes/formerOwnPay'
import { answerPayments } from './routes/payments'
import { answerPersonalData } from './routes/personalData'
import { answerPlaceLedger } from './routes/placeLedger'
import { answerPlacesAndProducts } from './routes/places'
import { answerProfile } from './routes/profile'
import { answerRecords } from './routes/records'
import { answerReports } from './routes/reports'
import { answerShare } from './routes/share'
import { answerBonuses } from './routes/bonuses'
import { answerSupplierBook } from './routes/supplierBook'
import { answerSignIn } from './routes/signIn'
import { answerStatistics } from './routes/statistics'
import { answerSync } from './routes/sync'
import { answerTutorials } from './routes/tutorials'
import { answerWechat } from './routes/wechat'
import { Secrets } from './secrets'
import { seed } from './seed/seed'

/**
 * Creates the service on a database file, or on a copy of a database. A new file gets the demonstration data;
 * ":memory:" creates a database that ends with the process.
 */
export function createService({ file }: { file: string | Buffer }) {
  const db = openDatabase(file)
  // A copy contains the demonstration data already.
  if (typeof file === 'string') db.atomically(() => seed(db))
  const api = new Api(db)
  const secrets = new Secrets()
  answerSignIn(api, secrets)
  answerProviderSignIn(api, secrets)
  answerAccountSecurity(api, secrets)
  answerProfile(api)
  answerPersonalData(api)
  answerRecords(api)
  answerPlacesAndProducts(api)
  answerFormerOwnPay(api)
  answerAttendance(api)
  answerPayments(api)
  answerStatistics(api)
  answerReports(api)
  answerAnnual(api)
  answerPlaceLedger(api)
  answerBookkeeping(api)
  answerBonuses(api)
  answerSupplierBook(api, secrets)
  answerFamily(api)
  answerMessages(api)
  answerConsole(api)
  answerShare(api)
  answerWechat(api)
  answerFactory(api, secrets)
  answerTutorials(api)
  answerSync(api)
  return { fetch: api.fetch, addresses: api.addresses, copy: db.copy, close: db.close }
}
export type Service = ReturnType<typeof createService>
