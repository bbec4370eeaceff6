import type { Api } from '../../api'
import { addFaultRoutes } from './faults'
import { addPlatformRoutes } from './platform'
import { addPromoterRoutes } from './promoters'
import { addFeedbackRoutes } from './feedback'

/** The operators' console, and the routes by which users send it errors, feedback and withdrawals. */
export function addConsoleRoutes(api: Api) {
  addFaultRoutes(api)
  addPlatformRoutes(api)
  addFeedbackRoutes(api)
  addPromoterRoutes(api)
}
