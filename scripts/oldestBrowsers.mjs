/**
 * The oldest supported browsers. The build is made for them, and `npm run lint` finds features that they
 * lack.
 */
export const OLDEST_BROWSERS = { chrome: 80, ios: 14 }
