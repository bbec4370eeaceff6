/*
 * Lists, creates and prints work tickets, which are extra fields on output records and not rows of
 * their own. Generating gives a number and the pending status to records of a period that have
 * none, and printing changes that status. The list reads the records through the same conditions
 * for its page and its sums, and a ticket's other fields are taken from the record each time.
 */
import type { TicketSums, WorkTicket } from '../../../../src/core/model/work/tickets'
import type { Api, ApiRequest } from '../../../api'
import { equalsParameter, between, definedOnly, not, since, until } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { requestedDay, plainText, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { audit, idsOf, needBoss, ownRow, ownPage, ownRows } from '../base/shared'
import type { OutputRecord } from '../base/output'

/**
 * Part of the list's condition, so output without a ticket adds neither rows nor amounts.
 */
const HAS_TICKET = { ticket_no: not(null) }

/** Day or night shift, by the default hours. */
function shiftOf(moment: string) {
  // Takes hours and minutes from a date with time. They have two digits each, so comparing them as
  // text gives the right order: 07:00 is still day, 19:00 already night. Without a time the shift
  // stays empty.
  const time = moment.slice(11, 16)
  if (!time) return ''
  return time >= '07:00' && time < '19:00' ? '白班' : '夜班'
}

/** The fields that turn an output record into a work ticket. */
export const newTicket = ({ id, work_date }: Row<OutputRecord>): Partial<OutputRecord> => ({
  ticket_no: `GP${work_date.replaceAll('-', '')}-${id}`,
  ticket_status: 'pending',
})

/**
 * A ticket without a stored status is shown as pending.
 */
const ticketOf = (record: Row<OutputRecord>): AllFields<WorkTicket> => ({
  id: record.id,
  ticket_no: plainText(record.ticket_no),
  status: record.ticket_status ?? 'pending',
  user_name: record.user_name,
  product_name: record.product_name,
  quantity: record.quantity,
  unit_price: record.unit_price,
  amount: record.amount,
  work_date: record.work_date,
  shift: shiftOf(plainText(record.work_time)),
})

/** A query condition for the requested days. Either end may be missing. */
function requestedDays(dateFrom: unknown, dateTo: unknown) {
  // A missing day becomes an empty text, which selects the open-ended conditions below. With
  // neither day there is no condition at all, and the list covers all dates.
  const [from, to] = [requestedDay(dateFrom, ''), requestedDay(dateTo, '')]
  if (from && to) return between(from, to)
  return from ? since(from) : to ? until(to) : undefined
}

function markPrinted(request: ApiRequest, ids: number[]) {
  // Looks up and checks all records before changing the first, so one wrong id refuses the request
  // while no ticket has been marked yet.
  const tickets = ids.map((id) => ownRow(request, 'output', id, '工票不存在'))
  if (tickets.some(({ ticket_no }) => !ticket_no)) refuse('工票不存在', 404)
  return tickets.map(({ id }) => ticketOf(request.db.change('output', id, { ticket_status: 'printed' })))
}

/**
 * The boss's endpoints for work tickets. A ticket is an output record with a ticket number, so it always
 * shows the current pay, and no record has two.
 */
export function addTicketRoutes(api: Api) {
  const path = '/factory/tickets'
  api.get(path, (request) => {
    needBoss(request)
    const { dateFrom, dateTo, status } = request.query
    const inTime = {
      factory_id: request.factoryId,
      ...definedOnly({ work_date: requestedDays(dateFrom, dateTo) }),
    }
    const where = {
      ...inTime,
      ...HAS_TICKET,
      ...definedOnly({ ticket_status: status ? equalsParameter(status) : undefined }),
    }
    const { list, total } = ownPage(request, 'output', where, { newest: 'work_date', defaultSize: 20 })
    // Both sums cover all matching tickets, not just the page. The pending count replaces the
    // status in the condition, so with a filter for printed tickets it would count rows that
    // aren't listed; it is 0 then.
    const sums: TicketSums = {
      pendingCount:
        status === 'printed' ? 0 : request.db.count('output', { ...where, ticket_status: 'pending' }),
      sumAmount: request.db.sum('output', where, 'amount').toFixed(2),
    }
    return { list: list.map(ticketOf), total, ...sums }
  })
  api.post(`${path}/generate`, (request) => {
    needBoss(request)
    const { dateFrom, dateTo } = request.body
    // Unlike the list, generating needs both ends, so it can't reach records outside a chosen
    // period.
    if (!text(dateFrom) || !text(dateTo)) refuse('请先选择日期范围')
    const work_date = between(requestedDay(dateFrom), requestedDay(dateTo))
    // Records that already have a number are left out, so a second run for the same days keeps
    // their numbers and printed status.
    const records = ownRows(request, 'output', { work_date, ticket_no: null })
    // The number ends with the record's id, which keeps it distinct among records of the same day.
    for (const record of records) request.db.change('output', record.id, newTicket(record))
    // Finding nothing is a normal answer and leaves no audit entry.
    if (!records.length) return { message: '没有需要生成工票的报工记录', count: 0 }
    audit(request, '工票', `生成工票 ${records.length} 张`)
    return { message: `已生成 ${records.length} 张工票`, count: records.length }
  })
  api.put(`${path}/batch-print`, (request) => {
    needBoss(request)
    const ids = idsOf(request.body.ids)
    if (!ids.length) refuse('请选择要打印的工票')
    return { message: `已打印 ${markPrinted(request, ids).length} 张` }
  })
  api.put(`${path}/:id/print`, (request) => {
    needBoss(request)
    // One id gives a list of one ticket, which is returned itself, while the batch answers only
    // with a count.
    return markPrinted(request, [request.id])[0]
  })
}
