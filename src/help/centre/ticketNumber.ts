type Ticket = { ticket_id?: unknown }
type Answer = (Ticket & { data?: Ticket & { data?: Ticket } }) | null | undefined

/**
 * Returns the number of a new ticket, or an empty string. Some versions of the service nest it once or twice
 * more.
 */
export const ticketNumber = (answer: unknown) => {
  const { data, ticket_id } = (answer as Answer) ?? {}
  return data?.data?.ticket_id || data?.ticket_id || ticket_id || ''
}
