import { yuanText } from '../../../../src/core/format/money'
import type { FormerRule } from '../../../../src/core/model/pay/wages'
import type { Api, Ask } from '../../../api'
import { addDays, monthOf } from '../../../clock'
import { since } from '../../../conditions'
import type { Row } from '../../../database'
import { fenOf, number, text, without } from '../../../fields'
import { refuse } from '../../../refusal'
import type { Attendance } from '../base/rows'
import { audit, groupBy, needBoss, ownRows, yuanOf } from '../base/shared'
import { allowanceTerms } from '../base/config'
import { rulesOf } from '../base/attendanceRules'
import { firstOpenMonth, isOver } from './payMonths'
import { noteWages } from './statements'

/** Fines and allowances change from today, like prices: what a mistyped one has cost or paid before is told, and put right. */
interface Changeable extends FormerRule {
  replace: () => void
}

const FINES = { late: '迟到', early: '早退', absent: '缺勤' }
type Fine = keyof typeof FINES

/** What each of a day's faults has cost. */
const finesOf = (row: Row<Attendance>): [Fine, number][] =>
  row.status === 'absent'
    ? [['absent', row.fine_amount]]
    : [
        ['late', Number(row.late_fine) || 0],
        ['early', Number(row.early_fine) || 0],
      ]

/** Fines of open months that are higher than the rules say now. Nobody is fined more afterwards. */
function formerFines(ask: Ask): Changeable[] {
  const rules = rulesOf(ask)
  const now: Record<Fine, number> = {
    late: Number(rules.late_fine),
    early: Number(rules.early_fine),
    absent: Number(rules.absent_fine),
  }
  const punch_date = since(`${firstOpenMonth(ask)}-01`)
  const found = ownRows(ask, 'attendance', { punch_date })
    .filter((row) => !isOver(ask, row.user_id, monthOf(row.punch_date)))
    .flatMap((row) => finesOf(row).map(([fine, amount]) => ({ row, fine, amount })))
    .filter(({ fine, amount }) => amount > now[fine])
  return [...groupBy(found, ({ fine, amount }) => `${fine} ${amount}`)].map(([key, faults]) => {
    const { fine, amount } = faults[0]!
    const days = faults.map(({ row }) => row.punch_date).sort()
    return {
      key,
      name: `${faults.length} 次${FINES[fine]}`,
      from: days[0]!,
      until: days.at(-1)!,
      amount,
      now_amount: now[fine],
      replace() {
        for (const { row } of faults) {
          const fine_amount = yuanOf(fenOf(row.fine_amount) - fenOf(amount) + fenOf(now[fine]))
          const part = fine === 'absent' ? {} : { [`${fine}_fine`]: now[fine] }
          ask.db.change('attendance', row.id, { ...part, fine_amount })
          noteWages(ask, row.user_id, monthOf(row.punch_date))
        }
      },
    }
  })
}

/** Allowances that pay other amounts for shifts of open months than they do now. */
function formerAllowances(ask: Ask): Changeable[] {
  const open = `${firstOpenMonth(ask)}-01`
  const terms = allowanceTerms(ask).filter(({ enabled }) => enabled)
  const present = new Map(terms.filter(({ until }) => until === '9999').map((rule) => [rule.id, rule]))
  return terms.flatMap((rule) => {
    const now = present.get(rule.id)
    const from = rule.from > open ? rule.from : open
    if (!now || rule.until <= from || now.amount === rule.amount) return []
    const [row] = ownRows(ask, 'former_allowance', { rule_id: rule.id, until: rule.until })
    return {
      key: `allowance ${rule.id} ${rule.until}`,
      name: `「${rule.name}」每班`,
      from,
      until: addDays(rule.until, -1),
      amount: rule.amount,
      now_amount: now.amount,
      replace: () => void (row && ask.db.change('former_allowance', row.id, { until: from })),
    }
  })
}

const found = (ask: Ask, of: unknown) => (of === 'fines' ? formerFines(ask) : formerAllowances(ask))

export function answerFormerRules(api: Api) {
  api.get('/factory/former-rules', (ask) => {
    needBoss(ask)
    const list = found(ask, ask.query.of).map((rule): FormerRule => without(rule, 'replace'))
    return { list, total: list.length }
  })
  api.post('/factory/former-rules/replace', (ask) => {
    needBoss(ask)
    const { of, key, now_amount } = ask.body
    const rule = found(ask, of).find((each) => each.key === text(key))
    // Pressed twice, it is done already.
    if (!rule) return { replaced: false }
    if (rule.now_amount !== number(now_amount)) refuse('规则刚被他人修改，请核对后再更正')
    rule.replace()
    const { name, from, until, amount } = rule
    audit(
      ask,
      '工资',
      `${from} 至 ${until} ${name}由 ${yuanText(amount)} 更正为 ${yuanText(rule.now_amount)}`,
    )
    return { replaced: true }
  })
}
