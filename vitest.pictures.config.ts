import { mergeConfig } from 'vitest/config'
import journeys from './vitest.e2e.config.ts'

/** The help centre's pictures are taken on the same stage as the journeys, on a day with some work behind it. */
const config = mergeConfig(journeys, {})
config.test!.include = ['e2e/pictures.ts']
process.env.CLOCK = '2027-01-20 10:30'
export default config
