import { refuse } from '../refusal'

/** Answers that must be worked out by rules which this service does not know yet: a plain no, never a guess. */
export const notAvailable = (what: string) => () => refuse(`${what}尚未开通`, 501)
