/** What a printed label says to a scanner: the service alone reads it. */
export const scanContentFor = (kind: string, id: number | string) =>
  `TLX:${kind === 'dispatch' ? 'W' : 'P'}:${id}`
