type Answer = { data?: { ticket_id?: unknown; data?: { ticket_id?: unknown } } } | null | undefined

/** The number of a new ticket, which some versions of the service wrap once more. */
export const ticketNumber = (answer: unknown) => {
  const { data } = (answer as Answer) ?? {}
  return data?.data?.ticket_id || data?.ticket_id || ''
}
