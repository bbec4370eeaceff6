/*
 * Lists the records that explain one figure of a month, be it profit, wage costs or material
 * costs, as rows of one shape with amounts in fen. `resultSources` picks the builder by the `type`
 * in the query, passes it the requested month and keeps the first rows of its result. The profit
 * list reuses the wage list with the sign turned, so a change to the wage rows shows in both
 * figures.
 */
import type { ApiRequest } from '../../../api'
import { today } from '../../../clock'
import { fenOf, requestedMonth, sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy } from '../base/shared'
import { factoryBook, PROFIT_DOCUMENTS_EXCEPT_WAGES } from '../books/factoryBook'
import type { Movement, Source } from '../base/money'
import { pageOf } from '../books/incomeSources'
import { peopleWithVisibleWages } from '../base/managedPeople'
import { monthSpan } from './reporting'
import { materialsUsed } from './stock'
import { wagesByPerson } from './wages'

const MAX_SOURCES = 200
const STOCK_FLOW_PAGE = '/factory/warehouse?tab=5'

/** Wages by person. Those that the user may not see are added up in one row. */
function wages(request: ApiRequest, month: string): Source[] {
  const visiblePeople = peopleWithVisibleWages(request)
  const page = pageOf('wages', 0, month)
  const people = wagesByPerson(request, month)
  const hidden = people.filter(({ id }) => !visiblePeople.has(id))
  // Day strings sort by time, so this takes the earlier of the month's end and today. Wages of the
  // running month are dated today.
  const [date] = [monthSpan(month).end, today()].sort()
  const shown = people
    .filter(({ id }) => visiblePeople.has(id))
    .flatMap(({ id, name, fen, status, other_income, borrow_deduct, hasStatement }) => {
      // With a statement, extra income stays in the salary row; without one it gets its own row.
      // The advance is kept between 0 and what remains, so the three amounts add up to `fen`:
      // 500000 with 20000 extra and an advance of 100000 gives 380000, 100000 and 20000.
      const extraIncome = hasStatement ? 0 : fenOf(other_income)
      // Advances have already been paid out.
      const advance = Math.max(0, Math.min(fenOf(borrow_deduct), fen - extraIncome))
      const route = `${page}&name=${encodeURIComponent(name)}`
      const row = { source_id: id, label: name, date, status, route }
      return [
        { ...row, source_type: 'salary', amount_cents: fen - extraIncome - advance },
        { ...row, source_type: 'advance', amount_cents: advance, status: 'paid' },
        { ...row, source_type: 'bonus', amount_cents: extraIncome },
      ]
    })
  const others = {
    source_type: 'salary',
    source_id: 0,
    label: `其他${hidden.length}人的工资`,
    date,
    amount_cents: sum(hidden, ({ fen }) => fen),
    route: page,
  }
  // Drops rows of zero, such as the advance of a person who took none, or the combined row when
  // nobody is hidden.
  return [...shown, others].filter(({ amount_cents }) => amount_cents)
}

const typeOf = ({ account, document }: Movement) =>
  account === 'revenue' ? 'sale' : document === 'purchase' ? 'purchase' : 'expense'

const EARNS_OR_COSTS = new Set<Movement['account']>(['revenue', 'purchases', 'expenses'])

/** Income is positive and costs are negative, so that the rows add up to the profit. */
function profit(request: ApiRequest, month: string): Source[] {
  const { start, end } = monthSpan(month)
  const movements = factoryBook(request, start, end, PROFIT_DOCUMENTS_EXCEPT_WAGES).filter(({ account }) =>
    EARNS_OR_COSTS.has(account),
  )
  // The type is part of the key, so a document with both revenue and expense movements gives two
  // rows. Movements carry income as negative `fen`, hence the minus sign at the sum.
  const documents = [...groupBy(movements, (row) => `${typeOf(row)} ${row.document} ${row.id}`).values()]
    .map((rows): Source => {
      const { document, id, title, day } = rows[0]!
      return {
        source_type: typeOf(rows[0]!),
        source_id: id,
        label: title,
        date: day,
        amount_cents: -sum(rows, ({ fen }) => fen),
        route: pageOf(document, id, month),
      }
    })
    .reverse()
  // Wages come after the three kinds of documents, so a list that is too long loses wages first.
  const kinds = groupBy(documents, ({ source_type }) => source_type)
  return [
    ...['sale', 'purchase', 'expense'].flatMap((type) => kinds.get(type) ?? []),
    ...wages(request, month).map((wage) => ({ ...wage, amount_cents: -wage.amount_cents })),
  ]
}

/** Materials used by production, one row per material, because single reports use very little. */
const materials = (request: ApiRequest, month: string): Source[] =>
  [...groupBy(materialsUsed(request, monthSpan(month)), ({ material_id }) => material_id)]
    .map(([source_id, rows]) => ({
      source_type: 'material',
      source_id,
      label: rows[0]!.name,
      date: rows.at(-1)!.created_at.slice(0, 10),
      amount_cents: sum(rows, ({ fen }) => fen),
      route: STOCK_FLOW_PAGE,
    }))
    .sort((one, other) => other.amount_cents - one.amount_cents)

const SOURCES: Record<string, (request: ApiRequest, month: string) => Source[]> = {
  profit,
  labor: wages,
  cost: materials,
}

/** The records behind a figure of a month. They add up to it, unless there are more than `MAX_SOURCES`. */
export function resultSources(request: ApiRequest) {
  const { type = '' } = request.query
  // Only own keys count, so a word such as `constructor` is refused like any unknown type.
  const sourcesOf = Object.hasOwn(SOURCES, type) ? SOURCES[type]! : refuse('没有这种数字来源', 404)
  return { sources: sourcesOf(request, requestedMonth(request.query)).slice(0, MAX_SOURCES) }
}
