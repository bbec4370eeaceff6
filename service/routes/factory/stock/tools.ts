import type { Api, Ask } from '../../../api'
import { now, today } from '../../../clock'
import { oneOf } from '../../../conditions'
import type { Fields, Row } from '../../../database'
import { isDay, text, tidy } from '../../../fields'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { byId, own, ownPage, ownRows, positive } from '../base/shared'
import { moveStock, workableWarehouse } from './stock'

declare module '../../../database' {
  interface Kinds {
    tool_loan: Loan
    tool_machine: Fields
    tool_issue: Fields
    tool_return: Fields
  }
}

type Loan = {
  product_id: number
  warehouse_id: number
  quantity: number
  returned_quantity: number
  status?: string
  /** Of the entry that it was changed by last. */
  idempotency_key?: string
}

/** Tools leave the stock when they are lent or handed out, and come back with a return. */
export function answerTools(api: Api) {
  const named = (ask: Ask) => {
    const products = byId(ownRows(ask, 'product'))
    const machines = byId(ownRows(ask, 'tool_machine'))
    return (row: Row) => ({
      ...row,
      product_name: products.get(Number(row.product_id))?.name ?? null,
      machine_name: machines.get(Number(row.machine_id))?.name ?? null,
    })
  }
  resource(api, '/factory/tool-machines', 'tool_machine', {
    required: { name: '请输入机器名称' },
    searched: ['name', 'code'],
    check: (fields, ask, before) => {
      const same = ownRows(ask, 'tool_machine').some(
        ({ id, code }) => code === fields.code && id !== before?.id,
      )
      return fields.code && same ? refuse('机器编号已存在') : fields
    },
  })
  api.get('/factory/tool-machines/:id/history', (ask) => {
    // Some are entered days later.
    const issues = ownRows(ask, 'tool_issue', { machine_id: own(ask, 'tool_machine', ask.id).id }).sort(
      (a, b) => String(a.issue_time).localeCompare(String(b.issue_time)) || a.id - b.id,
    )
    const list = issues.map((issue, index) => {
      const before = issues[index - 1]
      const days =
        before && (Date.parse(String(issue.issue_time)) - Date.parse(String(before.issue_time))) / 86_400_000
      return {
        id: issue.id,
        happened_at: issue.issue_time,
        actor: issue.recipient,
        quantity: issue.quantity,
        interval_days: days === undefined ? null : Math.round(days),
      }
    })
    return { list: list.reverse(), total: list.length }
  })

  const takeOut = (
    ask: Ask,
    kind: 'tool_loan' | 'tool_issue',
    who: string,
    time: string,
    more: Fields = {},
  ) => {
    const { body, db, factoryId } = ask
    const quantity = positive(body.quantity, '请填写数量')
    const fields = {
      factory_id: factoryId,
      product_id: own(ask, 'product', body.product_id, '工具不存在').id,
      warehouse_id: workableWarehouse(ask),
      machine_id: body.machine_id ? own(ask, 'tool_machine', body.machine_id, '机器不存在').id : null,
      user_name: text(body.user_name),
      [who]: text(body[who]) || refuse('请填写领取人'),
      [time]: momentOf(body[time]),
      quantity,
      idempotency_key: ask.writeKey,
      ...more,
    }
    const row = db.insert(kind, fields)
    moveStock(ask, {
      warehouse_id: fields.warehouse_id,
      material_id: fields.product_id,
      quantity: -quantity,
      change_type: 'material_out',
      ref_id: row.id,
    })
    return named(ask)(row)
  }
  api.get('/factory/tool-loans/outstanding', (ask) => {
    const list = ownRows(ask, 'tool_loan', { status: oneOf(['borrowed', 'partial']) })
    return { list: list.reverse().map(named(ask)).map(withOverdue), total: list.length }
  })
  api.get('/factory/tool-loans', (ask) => {
    const { list, total } = ownPage(ask, 'tool_loan', {}, { newest: 'created_at' })
    return { list: list.map(named(ask)).map(withOverdue), total }
  })
  api.post('/factory/tool-loans', (ask) =>
    takeOut(ask, 'tool_loan', 'borrower', 'loan_time', {
      expected_return: dueDay(ask.body.expected_return),
      returned_quantity: 0,
      status: 'borrowed',
    }),
  )
  api.post('/factory/tool-loans/:id/returns', (ask) => {
    const loan = own(ask, 'tool_loan', ask.id)
    const quantity = positive(ask.body.quantity, '归还数量必填')
    const returned = tidy(loan.returned_quantity + quantity)
    if (returned > loan.quantity) refuse('归还数量超过在借数量')
    const condition = text(ask.body.condition) === 'damaged' ? 'damaged' : 'good'
    const warehouse_id = workableWarehouse(ask, loan.warehouse_id)
    ask.db.insert('tool_return', {
      factory_id: ask.factoryId,
      loan_id: loan.id,
      quantity,
      condition,
      return_time: momentOf(ask.body.return_time),
    })
    if (condition === 'good')
      moveStock(ask, {
        warehouse_id,
        material_id: loan.product_id,
        quantity,
        change_type: 'adjustment_in',
        remark: '工具归还',
        ref_id: loan.id,
      })
    const status = returned === loan.quantity ? 'returned' : 'partial'
    return named(ask)(
      ask.db.change('tool_loan', loan.id, {
        returned_quantity: returned,
        status,
        idempotency_key: ask.writeKey,
      }),
    )
  })
  api.get('/factory/tool-issues', (ask) => {
    const { list, total } = ownPage(ask, 'tool_issue', {}, { newest: 'created_at' })
    return { list: list.map(named(ask)), total }
  })
  api.post('/factory/tool-issues', (ask) => takeOut(ask, 'tool_issue', 'recipient', 'issue_time'))
}

/** As it was typed: a day, and mostly a time. */
function momentOf(typed: unknown) {
  const moment = text(typed).replace('T', ' ')
  const isMoment = isDay(moment.slice(0, 10)) && /^( ([01]\d|2[0-3])(:[0-5]\d){1,2})?$/.test(moment.slice(10))
  return !moment ? now() : isMoment ? moment : refuse('时间格式不正确，如 2026-01-01 08:30')
}

function dueDay(typed: unknown) {
  const day = text(typed)
  return !day ? null : isDay(day) ? day : refuse('预计归还日期不正确，如 2026-01-01')
}

const withOverdue = <T extends Fields>(loan: T) => {
  const due = String(loan.expected_return ?? '').slice(0, 10)
  const days = due ? Math.floor((Date.parse(today()) - Date.parse(due)) / 86_400_000) : 0
  return { ...loan, overdue_days: loan.status === 'returned' ? 0 : Math.max(0, days) }
}
