import type { Api } from '../../api'
import { answerFaults } from './faults'
import { answerPlatform } from './platform'
import { answerPromoters } from './promoters'
import { answerWishes } from './feedback'

/** What the people who run the service look after, and the addresses by which others reach them. */
export function answerConsole(api: Api) {
  answerFaults(api)
  answerPlatform(api)
  answerWishes(api)
  answerPromoters(api)
}
