/** A numbered work ticket for one output record. Amounts are in yuan. */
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

/** Totals of all tickets that match the query. */
export interface TicketSums {
  pendingCount: number
  sumAmount: string
}
