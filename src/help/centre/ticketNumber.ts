type Ticket = { ticket_id?: unknown }
type Answer = (Ticket & { data?: Ticket & { data?: Ticket } }) | null | undefined

/** The number of a new ticket, which some versions of the service wrap once or twice more. */
export const ticketNumber = (answer: unknown) => {
  const { data, ticket_id } = (answer as Answer) ?? {}
  return data?.data?.ticket_id || data?.ticket_id || ticket_id || ''
}
