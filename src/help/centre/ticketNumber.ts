type Ticket = { ticket_id?: unknown }
type Reply = (Ticket & { data?: Ticket & { data?: Ticket } }) | null | undefined

/**
 * Returns the number of a new ticket, or an empty string. Some versions of the service nest it once or twice
 * more.
 */
export const ticketNumber = (response: unknown) => {
  const { data, ticket_id } = (response as Reply) ?? {}
  return data?.data?.ticket_id || data?.ticket_id || ticket_id || ''
}
