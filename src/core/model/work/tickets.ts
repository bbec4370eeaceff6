/** One reported piece of work under a number of its own; amounts are yuan. */
export interface WorkTicket {
  id: number
  ticket_no: string
  status: 'pending' | 'printed'
  user_name: string
  product_name: string
  quantity: number
  unit_price: number
  amount: number
  work_date: string
  shift?: string
}

/** Of all tickets that were asked for. */
export interface TicketSums {
  pendingCount: number
  sumAmount: string
}
