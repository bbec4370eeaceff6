/*
 * Reports whether stored figures agree with the records behind them: stock with its movements, and
 * open documents with ledger balances. Each comparison yields a check together with its own
 * issues; `consistencyOf` then separates the two and joins all issues in one list. It needs only
 * `Books`, a database and a factory, so it also runs without a request.
 */
import { fenText } from '../../../../src/core/format/money'
import type { ConsistencyCheck, ConsistencyReport } from '../../../../src/core/model/books/consistency'
import type { Api } from '../../../api'
import type { AllFields } from '../../../database'
import { roundQuantity } from '../../../fields'
import { type Books, byId, needBoss, ownRows } from '../base/shared'
import { findItem } from '../stock/stock'
import { openAgainstAccount } from './financialStatements'

type Checked = AllFields<ConsistencyCheck> & { issues: string[] }

/** Checks that the stock equals the sum of its movements. */
function stockAgainstMoves(books: Books): Checked {
  const warehouses = byId(ownRows(books, 'warehouse'))
  const rows = ownRows(books, 'inventory')
  const issues = rows.flatMap(({ warehouse_id, material_id, quantity }) => {
    const where = { factory_id: books.factoryId!, material_id, warehouse_id }
    const moved = books.db.sum('inventory_log', where, 'quantity')
    // Rounds the difference instead of comparing two rounded values. Sums of decimals leave tiny
    // remainders, and two almost equal values on either side of a rounding boundary would
    // otherwise look different.
    if (!roundQuantity(moved - quantity)) return []
    const place = `${warehouses.get(warehouse_id)?.name ?? '仓库'}的${findItem(books, material_id)?.name ?? '物料'}`
    return [`${place}：结存 ${roundQuantity(quantity)}，出入库流水合计 ${roundQuantity(moved)}`]
  })
  // `diff` is the number 0 if all is well, and otherwise a text with the number of wrong rows.
  return {
    label: '库存与流水',
    status: issues.length ? 'FAIL' : 'PASS',
    detail: `${rows.length} 项库存结存与出入库流水核对`,
    diff: issues.length ? `${issues.length} 项` : 0,
    issues,
  }
}

/** Checks that the open documents of one kind equal the balance of their account, including future dates. */
function debtsAgainstAccount(books: Books, kind: string, name: string): Checked[] {
  // The far month also gets past the rule in `openAgainstAccount` that past months are
  // unavailable.
  const compared = openAgainstAccount(books, kind, '9999-12')
  // Without an account there is nothing to compare. The empty array makes the check disappear from
  // the report instead of failing it.
  if (compared.status === 'unavailable') return []
  const { detailCents, ledgerCents, status } = compared
  const [open, booked] = [fenText(detailCents), fenText(ledgerCents)]
  const isWrong = status === 'difference'
  // A positive difference means that the documents exceed the account: 305 fen open against 235
  // booked gives 70 fen.
  return [
    {
      label: `${name}与单据`,
      status: isWrong ? 'FAIL' : 'PASS',
      detail: `未结单据 ${open}，总账余额 ${booked}`,
      diff: isWrong ? fenText(detailCents - ledgerCents) : 0,
      issues: isWrong ? [`${name}：未结单据 ${open}，总账余额 ${booked}`] : [],
    },
  ]
}

/** Compares stock and debts with the records from which they result. */
export function consistencyOf(books: Books): Required<ConsistencyReport> {
  const checked = [
    stockAgainstMoves(books),
    ...debtsAgainstAccount(books, 'receivable', '应收账款'),
    ...debtsAgainstAccount(books, 'payable', '应付账款'),
    ...debtsAgainstAccount(books, 'wages', '应付工资'),
    ...debtsAgainstAccount(books, 'advances', '借支'),
  ]
  return {
    checks: checked.map(({ label, status, detail, diff }) => ({ label, status, detail, diff })),
    issues: checked.flatMap(({ issues }) => issues),
  }
}

/** Endpoint that compares stock and debts with the records behind them. */
export const addConsistencyRoutes = (api: Api) =>
  api.get('/factory/reconcile', (request) => {
    needBoss(request)
    return consistencyOf(request)
  })
