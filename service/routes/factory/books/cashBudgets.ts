/*
 * Keeps a spending limit for each expense category and kind of period, and answers with the limit
 * next to what has been spent in the running month or year. Limits are stored in fen and turned
 * into yuan by `budgetView`, while spending isn't stored but summed from the boss entries whenever
 * a budget is viewed. New and changed budgets pass through `checkedBudget`, which settles
 * category, amount and period before anything is written. Each endpoint calls `needBoss` first;
 * `budgetsOf` doesn't, so its callers have to.
 */
import type { Api, ApiRequest } from '../../../api'
import { daysUntil, lastDayOf, today } from '../../../clock'
import { definedOnly, within } from '../../../conditions'
import type { BookkeepingBudget, BudgetFields } from '../../../../src/core/model/books/cash'
import type { StoredForm, Row, AllFields } from '../../../database'
import { refuse } from '../../../refusal'
import { categoriesOf } from '../../bookCategories'
import { needBoss, ownRow, ownRows } from '../base/shared'
import { requestedAmount, bookedCategory, type CategoryAsBooked } from './cash'

declare module '../../../database' {
  interface Kinds {
    /**
     * `amount` is left out because the row holds `fen` instead.
     */
    boss_budget: StoredForm<Omit<BudgetFields, 'amount'>, BossBudget>
  }
}

interface BossBudget extends CategoryAsBooked {
  fen: number
  period: 'monthly' | 'yearly'
}

/**
 * The running period is a prefix of today's date: 2025-03-14 gives "2025" for a yearly budget and
 * "2025-03" for a monthly one.
 */
const runningPeriod = (period: BossBudget['period']) => today().slice(0, period === 'yearly' ? 4 : 7)

/**
 * Loads the categories once and returns a function for single rows, so a whole list can be mapped
 * without reading them again. The spending still takes one sum per row.
 */
function budgetView(request: ApiRequest) {
  const categories = new Map(categoriesOf(request.db, request.user.id).map((each) => [each.id, each]))
  return ({ fen, ...budget }: Row<BossBudget>): AllFields<BookkeepingBudget> => {
    const now = runningPeriod(budget.period)
    const last = budget.period === 'yearly' ? `${now}-12-31` : lastDayOf(now)
    const spent = request.db.sum(
      'boss_entry',
      {
        factory_id: request.factoryId,
        category_id: budget.category_id,
        type: 'expense',
        transaction_date: within(now),
      },
      'fen',
    )
    // A category that is no longer in the list yields the empty object. The name and icon stored
    // with the budget then take over, and the colour becomes null.
    const { name, icon, color = null } = categories.get(budget.category_id) ?? {}
    // The limit is compared in fen, before the division. A budget of 50000 fen with 50000 spent is
    // shown as 500 and isn't over budget; one more fen makes it so.
    return {
      ...budget,
      category_name: name ?? budget.category_name,
      category_icon: icon ?? budget.category_icon,
      category_color: color,
      amount: fen / 100,
      spent: spent / 100,
      is_over_budget: spent > fen,
      remaining_days: daysUntil(last),
    }
  }
}

/** The monthly and yearly budgets, or only one of the two kinds, with the amounts spent so far. */
export const budgetsOf = (request: ApiRequest, period?: BossBudget['period']) =>
  ownRows(request, 'boss_budget', definedOnly({ period }))
    .sort((a, b) => a.period.localeCompare(b.period) || a.id - b.id)
    .map(budgetView(request))

function checkedBudget(request: ApiRequest, before?: Row<BossBudget>): BossBudget {
  // Later spreads win, so a change may send only some fields and keeps the stored values for the
  // rest. The stored 50000 fen become 500 first, because `requestedAmount` receives the amount in
  // the unit of the request.
  const { category_id, amount, period } = { ...before, amount: before && before.fen / 100, ...request.body }
  // A period other than "yearly", or none, counts as monthly.
  const budget = {
    ...bookedCategory(request, 'expense', category_id, before),
    fen: requestedAmount(amount, '请输入预算金额'),
    period: period === 'yearly' ? ('yearly' as const) : ('monthly' as const),
  }
  const others = ownRows(request, 'boss_budget', { category_id: budget.category_id, period: budget.period })
  // On a change, the row itself is among the matches and must not block its own update. For a new
  // budget `before?.id` is undefined, so one match is enough to refuse.
  if (others.some(({ id }) => id !== before?.id))
    refuse(`「${budget.category_name}」已有${budget.period === 'yearly' ? '年度' : '本月'}预算，请直接修改它`)
  return budget
}

/** Endpoints for monthly and yearly budgets of petty cash categories. */
export function addCashBudgetRoutes(api: Api) {
  const requestedBudget = (request: ApiRequest) => {
    needBoss(request)
    return ownRow(request, 'boss_budget', request.id, '预算不存在或已删除')
  }
  api.get('/bookkeeping/budgets', (request) => {
    needBoss(request)
    const { period } = request.query
    // An unknown period isn't an error here: it gives both kinds.
    return budgetsOf(request, period === 'monthly' || period === 'yearly' ? period : undefined)
  })
  api.post('/bookkeeping/budgets', (request) => {
    needBoss(request)
    return budgetView(request)(
      request.db.insert('boss_budget', { factory_id: request.factoryId, ...checkedBudget(request) }),
    )
  })
  api.put('/bookkeeping/budgets/:id', (request) => {
    const before = requestedBudget(request)
    // The check gets the view, with yuan and current spending, because that is the form in which
    // clients receive a budget.
    request.needUnchanged(budgetView(request)(before))
    return budgetView(request)(request.db.change('boss_budget', before.id, checkedBudget(request, before)))
  })
  api.delete('/bookkeeping/budgets/:id', (request) => {
    const budget = requestedBudget(request)
    request.needUnchangedForDeletion(budget)
    request.db.remove('boss_budget', budget.id)
    return { id: budget.id }
  })
}
