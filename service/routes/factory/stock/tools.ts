/*
 * Lends tools, takes them back and hands them out for good, keeping stock in step. Lending and
 * handing out share one path: the request is parsed, its row is inserted, and the stock is then
 * moved with the id of that row as reference. A return adds up on the loan, which derives its
 * status from the sum, and reaches stock only if the tools are undamaged. Rows store ids, so the
 * names of tools and machines are looked up whenever rows are sent to a client.
 */
import type {
  NewHandOut,
  NewToolMachine,
  ToolIssue,
  ToolLoan,
  ToolMachine,
  ToolMachineUse,
  ToolReturn,
} from '../../../../src/core/model/stock/tools'
import type { Api, ApiRequest } from '../../../api'
import { now, today } from '../../../clock'
import { oneOf } from '../../../conditions'
import type { StoredForm, Row, AllFields } from '../../../database'
import { isDay, text, roundQuantity } from '../../../fields'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { byId, ownRow, ownPage, ownRows, positive } from '../base/shared'
import { moveStock, permittedWarehouse } from './stock'

declare module '../../../database' {
  interface Kinds {
    tool_loan: StoredForm<Omit<NewHandOut, 'recipient' | 'issue_time'>, Loan>
    tool_machine: StoredForm<Omit<NewToolMachine, 'idempotency_key'> & Omit<ToolMachine, 'id'>, Machine>
    tool_issue: StoredForm<Omit<NewHandOut, 'borrower' | 'loan_time' | 'expected_return'>, Issue>
    tool_return: StoredForm<Omit<ToolReturn, 'idempotency_key'>, Return>
  }
}

type Machine = { name: string; code: string }

/** Tools that have left their warehouse. */
type TakenOut = {
  /**
   * Passed to `moveStock` as the material id, which works because products and materials share one
   * sequence of ids.
   */
  product_id: number
  warehouse_id: number
  machine_id: number | null
  /** The person who uses them, if that isn't the recipient. */
  user_name: string
  /**
   * Stays at the amount handed over; returns are counted separately on the loan.
   */
  quantity: number
  /** Key of the latest change. */
  idempotency_key: string
}
type Loan = TakenOut & {
  borrower: string
  loan_time: string
  expected_return: string | null
  /**
   * Sum of the returns, including damaged tools, so it can be higher than what went back into
   * stock. `takeReturn` keeps it from exceeding `quantity`.
   */
  returned_quantity: number
  status: 'borrowed' | 'partial' | 'returned'
}
/** Tools that are handed out permanently. */
type Issue = TakenOut & { recipient: string; issue_time: string }
/**
 * One row per return. For damaged tools no stock movement is logged, so this row is what records
 * their condition.
 */
type Return = {
  loan_id: number
  quantity: number
  condition: 'good' | 'damaged'
  return_time: string
}

/** Returns a function that adds the names of the tool and the machine. */
function withNames(request: ApiRequest) {
  const products = byId(ownRows(request, 'product'))
  const machines = byId(ownRows(request, 'tool_machine'))
  // The maps above are built once and serve all rows that the returned function receives. Names
  // are null if the product or machine isn't found, or if no machine was given.
  return <T extends TakenOut>(row: T) => ({
    ...row,
    product_name: products.get(row.product_id)?.name ?? null,
    machine_name: machines.get(row.machine_id ?? 0)?.name ?? null,
  })
}
const issueView = (request: ApiRequest): ((row: Row<Issue>) => AllFields<ToolIssue>) => withNames(request)
function loanView(request: ApiRequest) {
  const show = withNames(request)
  return (row: Row<Loan>): AllFields<ToolLoan> => {
    const { expected_return: due, status } = row
    // A loan due on 2026-03-01 gives 3 on 2026-03-04. Before the due day the result is negative,
    // which is raised to 0 below; loans without a due day count as 0.
    const days = due ? Math.floor((Date.parse(today()) - Date.parse(due)) / 86_400_000) : 0
    return { ...show(row), overdue_days: status === 'returned' ? 0 : Math.max(0, days) }
  }
}

/** Parses the fields that lending and handing out have in common. */
function requestedTools(request: ApiRequest): TakenOut & { factory_id: number } {
  // The warehouse is checked only for the user's rights here. Whether it exists is checked by
  // `moveStock`, when the tools are taken out.
  const { body, factoryId } = request
  const quantity = positive(body.quantity, '请填写数量')
  return {
    factory_id: factoryId,
    product_id: ownRow(request, 'product', body.product_id, '工具不存在').id,
    warehouse_id: permittedWarehouse(request),
    machine_id: body.machine_id ? ownRow(request, 'tool_machine', body.machine_id, '机器不存在').id : null,
    user_name: text(body.user_name),
    quantity,
    idempotency_key: request.writeKey,
  }
}

const requestedRecipient = (name: unknown) => text(name) || refuse('请填写领取人')

/** Takes the tools of a loan or an issue from stock. */
function handOver(request: ApiRequest, row: Row<Loan> | Row<Issue>) {
  // The negative quantity takes the tools out, and `moveStock` refuses if the warehouse holds
  // fewer. `byHand` keeps the request's key in the stock row, so that a client whose response was
  // lost can find its entry.
  moveStock(request, {
    warehouse_id: row.warehouse_id,
    material_id: row.product_id,
    quantity: -row.quantity,
    change_type: 'material_out',
    ref_id: row.id,
    byHand: true,
  })
  return withNames(request)(row)
}

/** Tools that were handed out for a machine, with the number of days since the previous ones. */
function historyOf(request: ApiRequest) {
  // Sorted by date, because some are entered days later.
  const issues = ownRows(request, 'tool_issue', {
    machine_id: ownRow(request, 'tool_machine', request.id).id,
  }).sort((a, b) => a.issue_time.localeCompare(b.issue_time) || a.id - b.id)
  const list = issues.map((issue, index): AllFields<ToolMachineUse> => {
    const before = issues[index - 1]
    // Undefined for the first issue, which becomes null in the result. Otherwise the days may be
    // fractional and are rounded below: 7 days and 6 hours count as 7.
    const days = before && (Date.parse(issue.issue_time) - Date.parse(before.issue_time)) / 86_400_000
    return {
      id: issue.id,
      happened_at: issue.issue_time,
      actor: issue.recipient,
      quantity: issue.quantity,
      interval_days: days === undefined ? null : Math.round(days),
    }
  })
  // Reversed only now, because each interval needs the issue before it in time. Clients get the
  // newest first.
  return { list: list.reverse(), total: list.length }
}

function lend(request: ApiRequest) {
  const { borrower, loan_time, expected_return } = request.body
  // All fields are parsed before the insert, so a refused field leaves no loan behind. The insert
  // has to precede `handOver`, which needs the loan's id.
  const loan = request.db.insert('tool_loan', {
    ...requestedTools(request),
    borrower: requestedRecipient(borrower),
    loan_time: momentOf(loan_time),
    expected_return: dueDay(expected_return),
    returned_quantity: 0,
    status: 'borrowed',
  })
  return handOver(request, loan)
}

function takeReturn(request: ApiRequest) {
  const loan = ownRow(request, 'tool_loan', request.id)
  const quantity = positive(request.body.quantity, '归还数量必填')
  // Without rounding, a sum such as 0.1 + 0.2 would exceed a loan of 0.3 and be refused, and the
  // comparison for the status below relies on exact equality.
  const returned = roundQuantity(loan.returned_quantity + quantity)
  if (returned > loan.quantity) refuse('归还数量超过在借数量')
  // Any other value, or none, counts as good and puts the tools back into stock.
  const condition = text(request.body.condition) === 'damaged' ? 'damaged' : 'good'
  // Tools go back to the warehouse of the loan, whatever the request names. The right to it is
  // required for damaged tools too.
  const warehouse_id = permittedWarehouse(request, loan.warehouse_id)
  request.db.insert('tool_return', {
    factory_id: request.factoryId,
    loan_id: loan.id,
    quantity,
    condition,
    return_time: momentOf(request.body.return_time),
  })
  // No cost is given, so the tools return at the known average cost and leave it unchanged. If the
  // warehouse has been closed since, `moveStock` chooses another of its kind.
  if (condition === 'good')
    moveStock(request, {
      warehouse_id,
      material_id: loan.product_id,
      quantity,
      change_type: 'adjustment_in',
      remark: '工具归还',
      ref_id: loan.id,
    })
  // Of 5 lent tools, a return of 2 gives "partial", and 3 more make 5 and give "returned".
  const status = returned === loan.quantity ? 'returned' : 'partial'
  return withNames(request)(
    request.db.change('tool_loan', loan.id, {
      returned_quantity: returned,
      status,
      idempotency_key: request.writeKey,
    }),
  )
}

/**
 * Endpoints for lending and handing out tools, and for the machines that use them. The tools are products:
 * they are taken from stock, and added again when they are returned undamaged.
 */
export function addToolRoutes(api: Api) {
  resource(api, '/factory/tool-machines', 'tool_machine', {
    searched: ['name', 'code'],
    // Codes must be unique, but several machines may have none. Comparing with `before` lets a
    // machine keep its own code when it is edited.
    check(fields, request, before): Machine {
      const code = text(fields.code)
      const same = ownRows(request, 'tool_machine').find((machine) => machine.code === code)
      if (code && same && same.id !== before?.id) refuse('机器编号已存在')
      return { name: text(fields.name) || refuse('请输入机器名称'), code }
    },
  })
  api.get('/factory/tool-machines/:id/history', historyOf)

  api.get('/factory/tool-loans/outstanding', (request) => {
    const list = ownRows(request, 'tool_loan', { status: oneOf(['borrowed', 'partial']) })
    return { list: list.reverse().map(loanView(request)), total: list.length }
  })
  api.get('/factory/tool-loans', (request) => {
    const { list, total } = ownPage(request, 'tool_loan', {}, { newest: 'created_at' })
    return { list: list.map(loanView(request)), total }
  })
  api.post('/factory/tool-loans', lend)
  api.post('/factory/tool-loans/:id/returns', takeReturn)
  api.get('/factory/tool-issues', (request) => {
    const { list, total } = ownPage(request, 'tool_issue', {}, { newest: 'created_at' })
    return { list: list.map(issueView(request)), total }
  })
  api.post('/factory/tool-issues', (request) => {
    const { recipient, issue_time } = request.body
    const issue = {
      ...requestedTools(request),
      recipient: requestedRecipient(recipient),
      issue_time: momentOf(issue_time),
    }
    return handOver(request, request.db.insert('tool_issue', issue))
  })
}

/** Parses a date with or without a time; the current time if empty. */
function momentOf(typed: unknown) {
  const moment = text(typed).replace('T', ' ')
  // The day may stand alone or be followed by hours and minutes, with optional seconds.
  // "2026-01-01T08:30" passes, since its T has become a space; an hour of 24 is refused. This
  // common form lets `historyOf` sort the times as text.
  const isMoment = isDay(moment.slice(0, 10)) && /^( ([01]\d|2[0-3])(:[0-5]\d){1,2})?$/.test(moment.slice(10))
  return !moment ? now() : isMoment ? moment : refuse('时间格式不正确，如 2026-01-01 08:30')
}

/**
 * Empty input gives null, a loan that never becomes overdue.
 */
function dueDay(typed: unknown) {
  const day = text(typed)
  return !day ? null : isDay(day) ? day : refuse('预计归还日期不正确，如 2026-01-01')
}
