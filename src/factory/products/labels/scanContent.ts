/** Text in the QR code of a label; only the service interprets it. */
export const scanContentFor = (kind: string, id: number | string) =>
  `TLX:${kind === 'dispatch' ? 'W' : 'P'}:${id}`
