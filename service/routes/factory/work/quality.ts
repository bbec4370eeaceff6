import type {
  NewDefect,
  NewQualityCheck,
  QualityCheck,
  QualityDefect,
  QualityOutcome,
  QualityStats,
} from '../../../../src/core/model/work/quality'
import type { Api, Ask } from '../../../api'
import { lastMonths, today } from '../../../clock'
import { equalsParameter, since } from '../../../conditions'
import type { StoredForm, Row, AllFields } from '../../../database'
import { number, plainText, sum, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { groupBy, ownRow, ownPage, ownRows } from '../base/shared'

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
const MOST_PIECES = 1e8
const TREND_MONTHS = 6

const oneDecimal = (rate: number) => Math.round(rate * 10) / 10
const rateOf = ({ pass_qty, total_qty }: Check) => (Number(pass_qty) / total_qty) * 100
const withPassRate = (check: Row<Check>): AllFields<QualityCheck> => ({
  ...check,
  pass_rate: check.result === 'pending' ? null : oneDecimal(rateOf(check)),
})

function pieces(value: unknown, least: number, demand: string) {
  const count = number(value)
  return Number.isInteger(count) && count >= least && count < MOST_PIECES ? count : refuse(demand)
}

const averageRate = (checks: Check[]) =>
  checks.length ? oneDecimal(sum(checks, rateOf) / checks.length) : null

/** Figures of this month and pass rates of the last months, without batches that have no result yet. */
function statistics(ask: Ask): AllFields<QualityStats> {
  const month = today().slice(0, 7)
  const first = lastMonths(TREND_MONTHS)[0]!
  const checks = ownRows(ask, 'quality_check', { created_at: since(first) }).filter(
    ({ result }) => result !== 'pending',
  )
  const monthOf = ({ created_at }: Row<Check>) => created_at.slice(0, 7)
  const current = checks.filter((check) => monthOf(check) === month)
  const defects = ownRows(ask, 'quality_defect', { created_at: since(month) })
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
export function answerQuality(api: Api) {
  api.get('/quality/stats', (ask) => {
    return statistics(ask)
  })
  api.get('/quality/checks', (ask) => {
    const { check_type, result } = ask.query
    const where = {
      ...(check_type && { check_type: equalsParameter(check_type) }),
      ...(result && { result: equalsParameter(result) }),
    }
    const { list, total } = ownPage(ask, 'quality_check', where, { searched: ['product_name', 'batch_no'] })
    return { list: list.map(withPassRate), total }
  })
  api.get('/quality/checks/:id', (ask) => {
    const check = ownRow(ask, 'quality_check', ask.id)
    const defects: AllFields<QualityDefect>[] = ownRows(ask, 'quality_defect', { check_id: check.id })
    return { check: withPassRate(check), defects }
  })
  api.post('/quality/checks', (ask) => {
    const { product_id, check_type, total_qty } = ask.body
    const product = ownRow(ask, 'product', product_id, '请选择产品')
    const serial = String(ask.db.count('quality_check', { factory_id: ask.factoryId }) + 1).padStart(4, '0')
    return withPassRate(
      ask.db.insert('quality_check', {
        factory_id: ask.factoryId,
        user_id: ask.user.id,
        batch_no: `QC${today().replaceAll('-', '')}-${serial}`,
        product_id: product.id,
        product_name: plainText(product.name),
        check_type: CHECK_TYPES.find((type) => type === check_type) ?? refuse('请选择检验类型'),
        total_qty: pieces(total_qty, 1, '数量必须大于0'),
        pass_qty: null,
        defect_qty: null,
        result: 'pending',
        idempotency_key: ask.writeKey,
      }),
    )
  })
  api.put('/quality/checks/:id', (ask) => {
    const check = ownRow(ask, 'quality_check', ask.id)
    const demand = `合格数+不良数必须等于${check.total_qty}`
    const pass_qty = pieces(ask.body.pass_qty, 0, demand)
    const defect_qty = pieces(ask.body.defect_qty, 0, demand)
    if (pass_qty + defect_qty !== check.total_qty) refuse(demand)
    if (check.result !== 'pending') {
      if (check.pass_qty !== pass_qty) refuse('该批次已提交检验结果，不能再改', 409)
      return withPassRate(check)
    }
    const outcome: AllFields<QualityOutcome> = { pass_qty, defect_qty, result: defect_qty ? 'fail' : 'pass' }
    return withPassRate(ask.db.change('quality_check', check.id, outcome))
  })
  api.post('/quality/defects', (ask) => {
    const check = ownRow(ask, 'quality_check', ask.body.check_id)
    if (check.result === 'pending') refuse('请先提交检验结果')
    return ask.db.insert('quality_defect', {
      factory_id: ask.factoryId,
      user_id: ask.user.id,
      check_id: check.id,
      defect_type: text(ask.body.defect_type, 'partner') || refuse('请输入缺陷名称'),
      qty: pieces(ask.body.qty, 1, '数量必须大于0'),
      idempotency_key: ask.writeKey,
    })
  })
}
