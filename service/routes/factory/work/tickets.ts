import type { TicketSums, WorkTicket } from '../../../../src/core/model/work/tickets'
import type { Api, Ask } from '../../../api'
import { equalsParameter, between, definedOnly, not, since, until } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { dayAsked, plainText, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { audit, idsOf, needBoss, ownRow, ownPage, ownRows } from '../base/shared'
import type { OutputRecord } from '../base/output'

const isTicket = { ticket_no: not(null) }

/** Day or night shift, by the default hours. */
function shiftOf(moment: string) {
  const time = moment.slice(11, 16)
  if (!time) return ''
  return time >= '07:00' && time < '19:00' ? '白班' : '夜班'
}

/** The fields that turn an output record into a work ticket. */
export const newTicket = ({ id, work_date }: Row<OutputRecord>): Partial<OutputRecord> => ({
  ticket_no: `GP${work_date.replaceAll('-', '')}-${id}`,
  ticket_status: 'pending',
})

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
function daysAsked(dateFrom: unknown, dateTo: unknown) {
  const [from, to] = [dayAsked(dateFrom, ''), dayAsked(dateTo, '')]
  if (from && to) return between(from, to)
  return from ? since(from) : to ? until(to) : undefined
}

function mark(ask: Ask, ids: number[]) {
  const tickets = ids.map((id) => ownRow(ask, 'output', id, '工票不存在'))
  if (tickets.some(({ ticket_no }) => !ticket_no)) refuse('工票不存在', 404)
  return tickets.map(({ id }) => ticketOf(ask.db.change('output', id, { ticket_status: 'printed' })))
}

/**
 * Endpoints for work tickets. A ticket is an output record with a ticket number, so it always shows the
 * current pay, and no record has two.
 */
export function answerTickets(api: Api) {
  const path = '/factory/tickets'
  api.get(path, (ask) => {
    needBoss(ask)
    const { dateFrom, dateTo, status } = ask.query
    const inTime = { factory_id: ask.factoryId, ...definedOnly({ work_date: daysAsked(dateFrom, dateTo) }) }
    const where = {
      ...inTime,
      ...isTicket,
      ...definedOnly({ ticket_status: status ? equalsParameter(status) : undefined }),
    }
    const { list, total } = ownPage(ask, 'output', where, { newest: 'work_date', usual: 20 })
    const sums: TicketSums = {
      pendingCount: status === 'printed' ? 0 : ask.db.count('output', { ...where, ticket_status: 'pending' }),
      sumAmount: ask.db.sum('output', where, 'amount').toFixed(2),
    }
    return { list: list.map(ticketOf), total, ...sums }
  })
  api.post(`${path}/generate`, (ask) => {
    needBoss(ask)
    const { dateFrom, dateTo } = ask.body
    if (!text(dateFrom) || !text(dateTo)) refuse('请先选择日期范围')
    const work_date = between(dayAsked(dateFrom), dayAsked(dateTo))
    const records = ownRows(ask, 'output', { work_date, ticket_no: null })
    for (const record of records) ask.db.change('output', record.id, newTicket(record))
    if (!records.length) return { message: '没有需要生成工票的报工记录', count: 0 }
    audit(ask, '工票', `生成工票 ${records.length} 张`)
    return { message: `已生成 ${records.length} 张工票`, count: records.length }
  })
  api.put(`${path}/batch-print`, (ask) => {
    needBoss(ask)
    const ids = idsOf(ask.body.ids)
    if (!ids.length) refuse('请选择要打印的工票')
    return { message: `已打印 ${mark(ask, ids).length} 张` }
  })
  api.put(`${path}/:id/print`, (ask) => {
    needBoss(ask)
    return mark(ask, [ask.id])[0]
  })
}
