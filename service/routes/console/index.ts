import type { Api } from '../../api'
import { addFaultRoutes } from './faults'
import { addPlatformRoutes } from './platform'
import { addPromoterRoutes } from './promoters'
import { addFeedbackRoutes } from './feedback'

/** Endpoints for the operators' console, and those for users' error reports, feedback and promoter earnings. */
export function addConsoleRoutes(api: Api) {
  addFaultRoutes(api)
  addPlatformRoutes(api)
  addFeedbackRoutes(api)
  addPromoterRoutes(api)
}
