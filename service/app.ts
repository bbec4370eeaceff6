/*
 * Puts the service together: it opens the database, fills it if a path was given, and has each
 * group of routes declare its endpoints on one shared `Api`. Requests then enter through `fetch`,
 * and their handlers work on that same database. `seed` is called for existing files too, so
 * telling them from new ones is left to it.
 */
import { Api } from './api'
import { openDatabase } from './database'
import { addAccountSecurityRoutes } from './routes/account'
import { addAnnualRoutes } from './routes/annual'
import { addAttendanceRoutes } from './routes/attendance'
import { addBookkeepingRoutes } from './routes/bookkeeping'
import { addConsoleRoutes } from './routes/console'
import { addFactoryRoutes } from './routes/factory'
import { addFamilyRoutes } from './routes/family'
import { addMessageRoutes } from './routes/messages'
import { addProviderSignInRoutes } from './routes/providerSignIn'
import { addFormerOwnPayRoutes } from './routes/formerOwnPay'
import { addPaymentRoutes } from './routes/payments'
import { addPersonalDataRoutes } from './routes/personalData'
import { addPlaceLedgerRoutes } from './routes/placeLedger'
import { addPlaceAndProductRoutes } from './routes/places'
import { addProfileRoutes } from './routes/profile'
import { addRecordRoutes } from './routes/records'
import { addWageReportRoutes } from './routes/reports'
import { addShareRoutes } from './routes/share'
import { addBonusRoutes } from './routes/bonuses'
import { addSupplierBookRoutes } from './routes/supplierBook'
import { addSignInRoutes } from './routes/signIn'
import { addStatisticsRoutes } from './routes/statistics'
import { addSyncRoutes } from './routes/sync'
import { addTutorialRoutes } from './routes/tutorials'
import { addWechatRoutes } from './routes/wechat'
import { SecretChecker } from './secrets'
import { seed } from './seed/seed'

/**
 * Creates the service on a database file, or on the data that another service's `copy` returned. A new file
 * gets the demonstration data; ":memory:" creates a database that ends with the process.
 */
export function createService({ file }: { file: string | Buffer }) {
  const db = openDatabase(file)
  // A copy contains the demonstration data already.
  if (typeof file === 'string') db.atomically(() => seed(db))
  const api = new Api(db)
  // One checker is passed to all the groups that take one, so whatever state it has is common to
  // them.
  const checker = new SecretChecker()
  // If two groups declared the same method and path, the one added first would answer.
  addSignInRoutes(api, checker)
  addProviderSignInRoutes(api, checker)
  addAccountSecurityRoutes(api, checker)
  addProfileRoutes(api)
  addPersonalDataRoutes(api)
  addRecordRoutes(api)
  addPlaceAndProductRoutes(api)
  addFormerOwnPayRoutes(api)
  addAttendanceRoutes(api)
  addPaymentRoutes(api)
  addStatisticsRoutes(api)
  addWageReportRoutes(api)
  addAnnualRoutes(api)
  addPlaceLedgerRoutes(api)
  addBookkeepingRoutes(api)
  addBonusRoutes(api)
  addSupplierBookRoutes(api, checker)
  addFamilyRoutes(api)
  addMessageRoutes(api)
  addConsoleRoutes(api)
  addShareRoutes(api)
  addWechatRoutes(api)
  addFactoryRoutes(api, checker)
  addTutorialRoutes(api)
  addSyncRoutes(api)
  // Returned only after all groups are added: a task that joined `eachDay` after a factory's first
  // request would miss that day. `copy` and `close` are detached from `db`, so they must not rely
  // on `this`.
  return { fetch: api.fetch, endpoints: api.endpoints, copy: db.copy, close: db.close }
}
/**
 * Derived from the function, so it follows changes of the returned object.
 */
export type Service = ReturnType<typeof createService>
