/*
 * Stores quality checks of batches and the defects found in them, and derives pass rates and
 * monthly figures from them. A check starts as pending with empty counts, then one update stores
 * its counts and a result that follows from them, and from then on defects can be added. Pass
 * rates are computed when a check is read and not stored, so they can't disagree with the counts.
 * The statistics leave out pending checks, whose empty counts would pass for a rate of 0.
 */
import type {
  NewDefect,
  NewQualityCheck,
  QualityCheck,
  QualityDefect,
  QualityOutcome,
  QualityStats,
} from '../../../../src/core/model/work/quality'
import type { Api, ApiRequest } from '../../../api'
import { lastMonths, today } from '../../../clock'
import { equalsParameter, since } from '../../../conditions'
import type { StoredForm, Row, AllFields } from '../../../database'
import { number, plainText, sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy, ownRow, ownPage, ownRows } from '../base/shared'

/**
 * Both counts are null as long as the result is pending, and are then set together with it. The
 * product's name is copied in when the check is opened.
 */
type Check = {
  batch_no: string
  product_id: number
  product_name: string
  check_type: QualityCheck['check_type']
  total_qty: number
  pass_qty: number | null
  defect_qty: number | null
  result: QualityCheck['result']
  user_id?: number | null
  idempotency_key: string
}
type Defect = {
  check_id: number
  defect_type: string
  qty: number
  user_id?: number | null
  idempotency_key: string
}
declare module '../../../database' {
  interface Kinds {
    quality_check: StoredForm<Omit<NewQualityCheck, 'factory_id'>, Check>
    quality_defect: StoredForm<Omit<NewDefect, 'factory_id'>, Defect>
  }
}

const CHECK_TYPES = ['incoming', 'in_process', 'outgoing'] as const
/**
 * An exclusive limit: the largest accepted count is 99,999,999.
 */
const MOST_PIECES = 1e8
const TREND_MONTHS = 6

const oneDecimal = (rate: number) => Math.round(rate * 10) / 10
/**
 * An empty pass_qty would become 0 here, so callers must leave out pending checks. The total can't
 * be 0, because a check is only opened with at least one piece.
 */
const rateOf = ({ pass_qty, total_qty }: Check) => (Number(pass_qty) / total_qty) * 100
/**
 * Adds the rate that clients see: 8 passed of 10 gives 80, and 2 of 3 gives 66.7. A pending check
 * gets null, which differs from a real rate of 0.
 */
const withPassRate = (check: Row<Check>): AllFields<QualityCheck> => ({
  ...check,
  pass_rate: check.result === 'pending' ? null : oneDecimal(rateOf(check)),
})

/**
 * Returns a whole number from the least allowed value up to the limit, and otherwise refuses the
 * request with the given message. Fractions are refused, not rounded.
 */
function pieces(value: unknown, least: number, demand: string) {
  const count = number(value)
  return Number.isInteger(count) && count >= least && count < MOST_PIECES ? count : refuse(demand)
}

/**
 * Averages the rates of the checks without weighting them by size: 10 of 10 and 0 of 90 give 50,
 * not 10. Rounding happens once, at the end. Without checks the result is null, because 0 / 0
 * would give NaN.
 */
const averageRate = (checks: Check[]) =>
  checks.length ? oneDecimal(sum(checks, rateOf) / checks.length) : null

/** Figures of this month and pass rates of the last months, without batches that have no result yet. */
function statistics(request: ApiRequest): AllFields<QualityStats> {
  const month = today().slice(0, 7)
  const first = lastMonths(TREND_MONTHS)[0]!
  // One query covers all the months of the trend, and this month's figures are then picked from
  // its rows.
  const checks = ownRows(request, 'quality_check', { created_at: since(first) }).filter(
    ({ result }) => result !== 'pending',
  )
  const monthOf = ({ created_at }: Row<Check>) => created_at.slice(0, 7)
  // A check belongs to the month in which it was opened, even if its result came later.
  const current = checks.filter((check) => monthOf(check) === month)
  // Defects count by their own creation time, so one recorded this month for an older batch is
  // included here.
  const defects = ownRows(request, 'quality_defect', { created_at: since(month) })
  return {
    avg_pass_rate: averageRate(current),
    total_checks: current.length,
    by_type: [...groupBy(current, ({ check_type }) => check_type)].map(([check_type, rows]) => ({
      check_type,
      avg_rate: averageRate(rows),
      total_checks: rows.length,
    })),
    top_defects: [...groupBy(defects, ({ defect_type }) => defect_type)]
      .map(([defect_name, rows]) => ({ defect_name, count: sum(rows, ({ qty }) => qty) }))
      .sort((one, other) => other.count - one.count)
      .slice(0, 5),
    by_month: [...groupBy(checks, monthOf)]
      .map(([month, rows]) => ({ month, avg_rate: averageRate(rows) }))
      .sort((one, other) => one.month.localeCompare(other.month)),
  }
}

/** Endpoints for quality inspections. A batch gets one result, and then its defects. */
export function addQualityRoutes(api: Api) {
  api.get('/quality/stats', (request) => {
    return statistics(request)
  })
  api.get('/quality/checks', (request) => {
    const { check_type, result } = request.query
    const where = {
      ...(check_type && { check_type: equalsParameter(check_type) }),
      ...(result && { result: equalsParameter(result) }),
    }
    // The total comes from the same call as the page, and the rates are added only to the rows of
    // that page.
    const { list, total } = ownPage(request, 'quality_check', where, {
      searched: ['product_name', 'batch_no'],
    })
    return { list: list.map(withPassRate), total }
  })
  api.get('/quality/checks/:id', (request) => {
    const check = ownRow(request, 'quality_check', request.id)
    const defects: AllFields<QualityDefect>[] = ownRows(request, 'quality_defect', { check_id: check.id })
    return { check: withPassRate(check), defects }
  })
  api.post('/quality/checks', (request) => {
    // Only these three fields are read from the request. A result or counts sent along have no
    // effect, so a new check is pending in any case.
    const { product_id, check_type, total_qty } = request.body
    const product = ownRow(request, 'product', product_id, '请选择产品')
    // The number of the factory's checks plus one, with at least four digits: after 11 checks the
    // next serial is 0012. It continues across days, and numbers above 9999 just get longer.
    const serial = String(request.db.count('quality_check', { factory_id: request.factoryId }) + 1).padStart(
      4,
      '0',
    )
    return withPassRate(
      request.db.insert('quality_check', {
        factory_id: request.factoryId,
        user_id: request.user.id,
        batch_no: `QC${today().replaceAll('-', '')}-${serial}`,
        product_id: product.id,
        product_name: plainText(product.name),
        check_type: CHECK_TYPES.find((type) => type === check_type) ?? refuse('请选择检验类型'),
        total_qty: pieces(total_qty, 1, '数量必须大于0'),
        pass_qty: null,
        defect_qty: null,
        result: 'pending',
        idempotency_key: request.writeKey,
      }),
    )
  })
  api.put('/quality/checks/:id', (request) => {
    const check = ownRow(request, 'quality_check', request.id)
    // The same message answers a count that isn't a valid number and counts that don't add up, as
    // it names the total to reach.
    const demand = `合格数+不良数必须等于${check.total_qty}`
    const pass_qty = pieces(request.body.pass_qty, 0, demand)
    const defect_qty = pieces(request.body.defect_qty, 0, demand)
    if (pass_qty + defect_qty !== check.total_qty) refuse(demand)
    // A repeated request gets the stored check back without a second change. Comparing pass_qty is
    // enough, because both pairs of counts add up to the same total, so equal passed counts mean
    // equal defects.
    if (check.result !== 'pending') {
      if (check.pass_qty !== pass_qty) refuse('该批次已提交检验结果，不能再改', 409)
      return withPassRate(check)
    }
    // The result follows from the counts, whatever the request says: one defective piece makes the
    // batch fail.
    const outcome: AllFields<QualityOutcome> = { pass_qty, defect_qty, result: defect_qty ? 'fail' : 'pass' }
    return withPassRate(request.db.change('quality_check', check.id, outcome))
  })
  api.post('/quality/defects', (request) => {
    const check = ownRow(request, 'quality_check', request.body.check_id)
    // Defects wait for the result, since a pending check isn't part of the statistics, while its
    // defects would be.
    if (check.result === 'pending') refuse('请先提交检验结果')
    return request.db.insert('quality_defect', {
      factory_id: request.factoryId,
      user_id: request.user.id,
      check_id: check.id,
      defect_type: text(request.body.defect_type, 'partner') || refuse('请输入缺陷名称'),
      qty: pieces(request.body.qty, 1, '数量必须大于0'),
      idempotency_key: request.writeKey,
    })
  })
}
