import type { Api, Ask } from '../../../api'
import { daysUntil, lastDayOf, today } from '../../../clock'
import { definedOnly, within } from '../../../conditions'
import type { BookkeepingBudget, BudgetFields } from '../../../../src/core/model/books/cash'
import type { StoredForm, Row, AllFields } from '../../../database'
import { refuse } from '../../../refusal'
import { categoriesOf } from '../../bookCategories'
import { needBoss, ownRow, ownRows } from '../base/shared'
import { amountAsked, bookedCategory, type CategoryAsBooked } from './cash'

declare module '../../../database' {
  interface Kinds {
    boss_budget: StoredForm<Omit<BudgetFields, 'amount'>, BossBudget>
  }
}

interface BossBudget extends CategoryAsBooked {
  fen: number
  period: 'monthly' | 'yearly'
}

const runningPeriod = (period: BossBudget['period']) => today().slice(0, period === 'yearly' ? 4 : 7)

function budgetView(ask: Ask) {
  const categories = new Map(categoriesOf(ask.db, ask.user.id).map((each) => [each.id, each]))
  return ({ fen, ...budget }: Row<BossBudget>): AllFields<BookkeepingBudget> => {
    const now = runningPeriod(budget.period)
    const last = budget.period === 'yearly' ? `${now}-12-31` : lastDayOf(now)
    const spent = ask.db.sum(
      'boss_entry',
      {
        factory_id: ask.factoryId,
        category_id: budget.category_id,
        type: 'expense',
        transaction_date: within(now),
      },
      'fen',
    )
    const { name, icon, color = null } = categories.get(budget.category_id) ?? {}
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

/** The budgets with the amounts spent so far. */
export const budgetsOf = (ask: Ask, period?: BossBudget['period']) =>
  ownRows(ask, 'boss_budget', definedOnly({ period }))
    .sort((a, b) => a.period.localeCompare(b.period) || a.id - b.id)
    .map(budgetView(ask))

function checkedBudget(ask: Ask, before?: Row<BossBudget>): BossBudget {
  const { category_id, amount, period } = { ...before, amount: before && before.fen / 100, ...ask.body }
  const budget = {
    ...bookedCategory(ask, 'expense', category_id, before),
    fen: amountAsked(amount, '请输入预算金额'),
    period: period === 'yearly' ? ('yearly' as const) : ('monthly' as const),
  }
  const others = ownRows(ask, 'boss_budget', { category_id: budget.category_id, period: budget.period })
  if (others.some(({ id }) => id !== before?.id))
    refuse(`「${budget.category_name}」已有${budget.period === 'yearly' ? '年度' : '本月'}预算，请直接修改它`)
  return budget
}

/** Endpoints for monthly and yearly budgets of small cash categories. */
export function answerCashBudgets(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    return ownRow(ask, 'boss_budget', ask.id, '预算不存在或已删除')
  }
  api.get('/bookkeeping/budgets', (ask) => {
    needBoss(ask)
    const { period } = ask.query
    return budgetsOf(ask, period === 'monthly' || period === 'yearly' ? period : undefined)
  })
  api.post('/bookkeeping/budgets', (ask) => {
    needBoss(ask)
    return budgetView(ask)(ask.db.insert('boss_budget', { factory_id: ask.factoryId, ...checkedBudget(ask) }))
  })
  api.put('/bookkeeping/budgets/:id', (ask) => {
    const before = asked(ask)
    ask.needUnchanged(budgetView(ask)(before))
    return budgetView(ask)(ask.db.change('boss_budget', before.id, checkedBudget(ask, before)))
  })
  api.delete('/bookkeeping/budgets/:id', (ask) => {
    const budget = asked(ask)
    ask.needUnchangedForDeletion(budget)
    ask.db.remove('boss_budget', budget.id)
    return { id: budget.id }
  })
}
