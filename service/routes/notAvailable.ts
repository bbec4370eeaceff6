import { refuse } from '../refusal'

/** Returns a handler that refuses all requests, for a feature that this stand-in service doesn't simulate. */
export const notAvailable = (feature: string) => () => refuse(`${feature}尚未开通`, 501)
