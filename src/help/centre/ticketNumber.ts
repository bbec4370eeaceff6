type Ticket = { ticket_id?: unknown }
type Reply = (Ticket & { data?: Ticket & { data?: Ticket } }) | null | undefined

/**
 * Number of a new ticket, or an empty string. Some versions of the service return it inside one or two `data`
 * objects.
 */
export const ticketNumber = (response: unknown) => {
  const { data, ticket_id } = (response as Reply) ?? {}
  return data?.data?.ticket_id || data?.ticket_id || ticket_id || ''
}
