import type { Api } from '../../api'
import { answerFaults } from './faults'
import { answerPlatform } from './platform'
import { answerPromoters } from './promoters'
import { answerFeedback } from './feedback'

/** The operators' console, and the routes by which users send it errors, feedback and withdrawals. */
export function answerConsole(api: Api) {
  answerFaults(api)
  answerPlatform(api)
  answerFeedback(api)
  answerPromoters(api)
}
