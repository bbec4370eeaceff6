import { mergeConfig } from 'vitest/config'
import journeys from './vitest.e2e.config'

/** The help centre's pictures are taken on the same stage as the journeys. */
const config = mergeConfig(journeys, {})
config.test!.include = ['e2e/pictures.ts']
export default config
