import { refuse } from '../refusal'

/**
 * Returns a handler that refuses a request whose rules this stand-in doesn't know, instead of guessing a
 * result.
 */
export const notAvailable = (what: string) => () => refuse(`${what}尚未开通`, 501)
