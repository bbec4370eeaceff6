/** The oldest browsers that everything must work in: the build writes for them, `npm run lint` compares with them. */
export const OLDEST_BROWSERS = { chrome: 80, ios: 14 }
