import { type Account, NEW_ACCOUNT } from '../../../accounts'
import { monthText } from '../../../../src/core/format/dates'
import { isRestLeaveType } from '../../../../src/core/model/people/attendance'
import { addDays, daysOfMonth, lastDayOf, monthAfter, monthOf, now } from '../../../clock'
import { within } from '../../../conditions'
import type { Fields, Row } from '../../../database'
import { fenOf, sum, text, tidy, wholeFen } from '../../../fields'
import { NO_PAY_AGREED, type PayTerms, payTermsBy } from '../../../payTerms'
import { type Allowance, allowanceTerms, configOf } from '../office/settings'
import { type Books, groupBy, ownRows } from '../base/shared'
import { memberTerms } from '../people/members'
import type { OutputRecord } from '../work/output'
import { isOver, lateChangesFor, nextPaying, paidSince } from './payMonths'

declare module '../../../database' {
  interface Kinds {
    attendance: Attendance
    leave_request: Leave
    other_income: OtherIncome
    borrowing_request: Advance
  }
}

export interface Attendance extends Fields {
  user_id: number
  punch_date: string
  punch_in: string | null
  punch_out: string | null
  late_minutes: number
  early_minutes: number
  fine_amount: number
  /** The moment at which the shift ends by the rules of that day, where it was begun before. */
  shift_end?: string | null
}
export interface Leave extends Fields {
  user_id: number
  type: string
  start_date: string
  end_date: string
  status: string
}
interface OtherIncome extends Fields {
  user_id: number
  month: string
  amount: number
  description: string
}
export interface Advance extends Fields {
  user_id: number
  amount: number
  deduct_month: string
  status: string
  /** What approved statements have taken off already, in fen. */
  deducted_fen?: number
}

export type PayKind =
  | 'piece'
  | 'day'
  | 'hours'
  | 'month'
  | 'allowance'
  | 'attendance'
  | 'income'
  /** What an earlier month came to, after it was settled, beyond what it has paid; or what it has paid too much. */
  | 'arrears'
  | 'overpaid'
  | 'fine'
  | 'advance'

/** One thing that a month pays or takes off. Whatever is told about somebody's wages is a sum of these. */
export interface PayLine {
  kind: PayKind
  /** On which it was earned or written down. */
  day: string
  /** Below zero for what is taken off. */
  fen: number
  /** The row that it comes from: a record, a punch, a rule. */
  source: number
  name: string
  quantity?: number
  unit?: string
  group_id?: number | null
  late_minutes?: number
  early_minutes?: number
  created_at?: string
}

/** The day on which a shift of these hours began, if the moment lies in one. */
export function shiftDay(
  { start_time: from, end_time: to }: Pick<Allowance, 'start_time' | 'end_time'>,
  moment: string,
) {
  const [day, time] = [moment.slice(0, 10), moment.slice(11, 16)]
  if (from < to) return time >= from && time <= to ? day : undefined
  if (time >= from) return day
  return time && time <= to ? addDays(day, -1) : undefined
}

/** Which of the days were taken off and are not paid. */
export const leaveDays = (leaves: Leave[], days: string[]) =>
  days.filter((day) =>
    leaves.some(
      ({ type, status, start_date, end_date }) =>
        status === 'approved' && !isRestLeaveType(type) && start_date <= day && day <= end_date,
    ),
  ).length

interface MonthlyTerms {
  /** How many days the salary stands for. */
  days: number
  leave: number
  /** The part of the month for which it was agreed. */
  part: number
}

/** A month's salary in fen: days of rest are free, only leave is taken off. */
export const monthlySalary = (fen: number, { days, leave, part }: MonthlyTerms) =>
  Math.max(0, wholeFen(fen * part - (fen * leave) / days))

/** Whoever forgets to punch out has worked until the end of his shift, unless he still tells otherwise. */
const assumedEnd = ({ punch_out, shift_end }: Attendance) =>
  !punch_out && shift_end && shift_end <= now() ? shift_end.slice(11) : undefined

const hoursBetween = (day: Attendance) => {
  const [from, until] = [day.punch_in, day.punch_out ?? assumedEnd(day)]
  if (!from || !until) return 0
  const minutes = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
  return ((minutes(until) - minutes(from) + 1440) % 1440) / 60
}
export const hoursWorked = (days: Attendance[]) => tidy(sum(days, hoursBetween))

/** When the work was done, as far as anybody told it. */
const workedAt = ({ work_date, work_time }: OutputRecord) =>
  work_time ? `${work_date} ${text(work_time).slice(11)}` : ''

const pieceLine = ({ id, work_date, amount, product_name, quantity, unit, group_id }: Row<OutputRecord>) => ({
  kind: 'piece' as const,
  day: work_date,
  fen: fenOf(amount),
  source: id,
  name: product_name,
  quantity,
  unit,
  group_id,
})

/** What a day at the agreed rate pays whoever was there, by the punches and reports of that day. */
export function timeLines(terms: PayTerms, day: string, isThere: boolean, punches: Row<Attendance>[]) {
  const line = (kind: PayKind, fen: number, name: string): PayLine[] =>
    fen ? [{ kind, day, fen, source: punches[0]?.id ?? 0, name }] : []
  if (terms.salary_type === 'daily' && isThere) return line('day', fenOf(terms.daily_salary), '日薪')
  if (terms.salary_type === 'hourly') {
    const end = punches.map(assumedEnd).find(Boolean)?.slice(0, 5)
    const name = end ? `时薪（未打下班卡，工时算到${end}）` : '时薪'
    return line('hours', wholeFen(fenOf(terms.hourly_rate) * sum(punches, hoursBetween)), name)
  }
  return []
}

/** Takes off what the pay has left to take. */
function takenFrom(earned: number, wanted: PayLine[]) {
  let left = earned
  return wanted.flatMap((line) => {
    const fen = Math.min(left, -line.fen)
    left -= fen
    return fen > 0 ? [{ ...line, fen: -fen }] : []
  })
}

export interface MonthLines {
  /** On which the person punched in or reported output. */
  days: string[]
  lines: PayLine[]
  /** What is left to take off for the next month, in fen: of advances, and of what was paid too much. */
  carried: number
  overpaid: number
  /** By which the salary was worked out. */
  rules: SalaryRules
}

interface SalaryRules {
  /** For how many days the salary stands, where that isn't the whole month. */
  fullDays: number
  bonus: number
}
function salaryRules(config: Record<string, string>): SalaryRules {
  if (config.full_attendance_enabled !== '1') return { fullDays: 0, bonus: 0 }
  return { fullDays: Number(config.full_attendance_days), bonus: fenOf(config.full_attendance_bonus) }
}

/** What a month pays for time, and fines: all of it follows what becomes known after the month was settled. */
const FOLLOWS: PayKind[] = ['day', 'hours', 'month', 'attendance', 'fine', 'arrears', 'overpaid']

const fenIn = (lines: PayLine[]) => sum(lines, ({ fen }) => fen)

/** Works out the lines of people's months from everything that was written down about them; of one person, if named. */
export function payLines(books: Books, userId?: number) {
  const rulesNow = salaryRules(configOf(books).values)
  const who = userId ? { user_id: userId } : {}
  const byPerson = <T extends { user_id: number }>(rows: T[]) => groupBy(rows, ({ user_id }) => user_id)
  const leaves = byPerson(ownRows(books, 'leave_request', who))
  const incomes = byPerson(ownRows(books, 'other_income', who))
  const advances = byPerson(ownRows(books, 'borrowing_request', who))
  const exits = byPerson(ownRows(books, 'exit', who))
  const terms = byPerson(ownRows(books, 'pay_terms', who))
  const lateChanges = byPerson(ownRows(books, 'late_change', who))
  const allowances = allowanceTerms(books).filter(({ enabled }) => enabled)
  const ruleOf = (id: number, shift: string) =>
    allowances.find((rule) => rule.id === id && rule.from <= shift && shift < rule.until)
  const reportsOfShift = (person: Account, rule: Allowance, shift: string) =>
    [shift, addDays(shift, 1)]
      .flatMap((work_date) => ownRows(books, 'output', { user_id: person.id, work_date }))
      .filter((record) => shiftDay(rule, workedAt(record)) === shift)

  /** Everybody's rows of a month are read together, when the first person needs them. */
  function ofMonth<T extends { user_id: number }>(rowsOf: (month: string) => T[]) {
    const months = new Map<string, Map<number, T[]>>()
    return (id: number, month: string) => {
      if (!months.has(month)) months.set(month, byPerson(rowsOf(month)))
      return months.get(month)!.get(id) ?? []
    }
  }
  const outputOf = ofMonth((salary_month) => ownRows(books, 'output', { ...who, salary_month }))
  const punchesOf = ofMonth((month) => ownRows(books, 'attendance', { ...who, punch_date: within(month) }))

  const isHere = ({ factory_id }: Account) => factory_id === books.factoryId
  const termsOf = (person: Account) =>
    payTermsBy(terms.get(person.id) ?? [], isHere(person) ? person : NO_PAY_AGREED)
  function isEmployed(person: Account) {
    const periods = (exits.get(person.id) ?? []).map(({ joined_at: from, date: until }) => ({ from, until }))
    if (isHere(person)) periods.push({ from: person.joined_at, until: '9999' })
    return (day: string) => periods.some(({ from, until }) => text(from).slice(0, 10) <= day && day <= until)
  }

  /** A salary that changes within the month pays each stretch by itself. */
  function salaryLines(person: Account, month: string, rules: SalaryRules): PayLine[] {
    const calendar = daysOfMonth(month)
    const [termsOn, employed] = [termsOf(person), isEmployed(person)]
    const salaryOn = (day: string) => {
      const { salary_type, monthly_salary } = termsOn(day)
      return salary_type === 'monthly' && employed(day) ? fenOf(monthly_salary) : 0
    }
    const stretches = [...groupBy(calendar, salaryOn)].filter(([salary]) => salary)
    const leaveIn = (days: string[]) => leaveDays(leaves.get(person.id) ?? [], days)
    const salaries = stretches.flatMap(([salary, days]): PayLine[] => {
      const fen = monthlySalary(salary, {
        days: rules.fullDays || calendar.length,
        leave: leaveIn(days),
        part: days.length / calendar.length,
      })
      return fen ? [{ day: days.at(-1)!, source: person.id, kind: 'month', fen, name: '月薪' }] : []
    })
    // A raise within the month takes nothing away from having come every day.
    const isFull = sum(stretches, ([, days]) => days.length) === calendar.length && !leaveIn(calendar)
    if (!rules.bonus || !salaries.length || !isFull) return salaries
    const bonus = { day: calendar.at(-1)!, source: person.id, fen: rules.bonus, name: '满勤奖' }
    return [...salaries, { ...bonus, kind: 'attendance' }]
  }

  const isByPiece = (person: Account, month: string) => {
    const termsOn = termsOf(person)
    return daysOfMonth(month).every((day) => termsOn(day).salary_type === 'piece')
  }

  /** What being there pays for the days of a month. */
  function byTime(person: Account, month: string, records: OutputRecord[], rules = rulesNow): PayLine[] {
    if (isByPiece(person, month)) return []
    const termsOn = termsOf(person)
    const punched = groupBy(punchesOf(person.id, month), ({ punch_date }) => punch_date)
    const reported = new Set(records.map(({ work_date }) => work_date))
    const daily = daysOfMonth(month).flatMap((day) => {
      const ofDay = punched.get(day) ?? []
      const isThere = reported.has(day) || ofDay.some(({ punch_in }) => punch_in)
      return timeLines(termsOn(day), day, isThere, ofDay)
    })
    return [...daily, ...salaryLines(person, month, rules)]
  }

  /** What it costs to be late, early or absent. Punching may be switched off by now: a fine that was due stays due. */
  const fineLines = (person: Account, month: string) =>
    punchesOf(person.id, month).map(
      ({ id, punch_date, late_minutes, early_minutes, fine_amount }): PayLine => ({
        kind: 'fine',
        day: punch_date,
        fen: -fenOf(fine_amount),
        source: id,
        name: '考勤罚款',
        late_minutes,
        early_minutes,
      }),
    )

  /** Whether an allowance was paid for a shift of which no report is left. */
  function isWithdrawn(person: Account, { kind, source, day }: PayLine) {
    const rule = kind === 'allowance' && ruleOf(source, day)
    return rule && !reportsOfShift(person, rule, day).length
  }

  /**
   * What a settled month would come to by all that is known now, by the rules of then, less what was paid for it since.
   * Pieces and allowances are no part of it: the reports that were told too late bring them to the next month. Only an
   * allowance whose reports were all deleted since is taken back.
   */
  function differenceOf(person: Account, month: string) {
    const statements = paidSince(books, person.id, month)
    if (!statements) return 0
    const isOfMonth = ({ kind, day }: PayLine) => FOLLOWS.includes(kind) && monthOf(day) === month
    const own = statements.find(({ salary_month }) => salary_month === month)
    const beside = own?.lines.filter((line) => line.fen > 0 && !isOfMonth(line)) ?? []
    const reports = ownRows(books, 'output', { user_id: person.id, work_date: within(month) })
    const timed = byTime(person, month, reports, (own ?? statements[0])?.rules)
    const due = [...timed, ...takenFrom(fenIn([...beside, ...timed]), fineLines(person, month))]
    const paid = statements.flatMap(({ lines }) => lines)
    const withdrawn = paid.filter((line) => monthOf(line.day) === month && isWithdrawn(person, line))
    return fenIn(due) - fenIn(paid.filter(isOfMonth)) - fenIn(withdrawn)
  }

  /** The part of an amount that a month has to pay or take off, after the open months before it. */
  function leftFor(
    month: string,
    person: Account,
    from: string,
    fen: number,
    isIt: (line: PayLine) => boolean,
  ) {
    let left = fen
    let taking = nextPaying(books, person.id, from)
    while (left && taking < month) {
      left -= fenIn(linesOf(person, taking).lines.filter(isIt))
      taking = nextPaying(books, person.id, monthAfter(taking))
    }
    return left
  }

  /** Settled months that paid too little or too much, each in a line of its own. */
  function settledLines(person: Account, month: string): PayLine[] {
    const last = monthAfter(month, -1)
    const noted = (lateChanges.get(person.id) ?? []).map(({ salary_month }) => salary_month)
    // What is paid by time goes on after a month was settled before its end.
    const months = new Set([...noted, ...(isByPiece(person, last) ? [] : [last])])
    return [...months]
      .filter((before) => before < month && isOver(books, person.id, before))
      .sort()
      .flatMap((before) => {
        const day = lastDayOf(before)
        const isIt = (line: PayLine) => ['arrears', 'overpaid'].includes(line.kind) && line.day === day
        const fen = leftFor(month, person, before, differenceOf(person, before), isIt)
        const line = { day, fen, source: person.id }
        if (fen > 0) return { ...line, kind: 'arrears', name: `补发${monthText(before)}工资` }
        return fen ? { ...line, kind: 'overpaid', name: `扣回${monthText(before)}多发工资` } : []
      })
  }

  /** Each allowance once a shift, with the first report that tells its time. */
  function allowanceLines(person: Account, month: string, records: Row<OutputRecord>[]): PayLine[] {
    return allowances.flatMap((rule) => {
      const shifts = groupBy(records, (record) => shiftDay(rule, workedAt(record)))
      const isPaidBefore = (shift: string) =>
        shift < `${month}-01` &&
        (paidSince(books, person.id, monthOf(shift))?.some(({ lines }) =>
          lines.some(({ kind, source, day }) => kind === 'allowance' && source === rule.id && day === shift),
        ) ||
          reportsOfShift(person, rule, shift).some(({ salary_month }) => salary_month < month))
      return [...shifts.keys()]
        .filter((shift) => shift !== undefined)
        .filter((shift) => rule.from <= shift && shift < rule.until && !isPaidBefore(shift))
        .map((day) => ({
          kind: 'allowance',
          day,
          fen: fenOf(rule.amount),
          source: rule.id,
          name: rule.name,
        }))
    })
  }

  /** Whoever has left has no later month to pay back in: his last wages take off all that he owes. */
  function dueFrom(person: Account, { deduct_month }: Advance) {
    const last = isHere(person) ? undefined : exits.get(person.id)?.at(-1)
    return last && monthOf(last.date) < deduct_month ? monthOf(last.date) : deduct_month
  }

  /** What is left to take off for money that was lent: it waits for the first month that can still take it. */
  function advanceLines(person: Account, month: string): PayLine[] {
    return (advances.get(person.id) ?? [])
      .filter(
        (advance) => ['approved', 'deducted'].includes(advance.status) && dueFrom(person, advance) <= month,
      )
      .map((advance) => {
        const isIt = ({ kind, source }: PayLine) => kind === 'advance' && source === advance.id
        const due = fenOf(advance.amount) - (advance.deducted_fen ?? 0)
        const fen = leftFor(month, person, dueFrom(person, advance), -due, isIt)
        return { kind: 'advance', day: `${month}-01`, fen, source: advance.id, name: '借支扣款' }
      })
  }

  function workOut(person: Account, month: string): MonthLines {
    const records = outputOf(person.id, month)
    const present = punchesOf(person.id, month).filter(({ punch_in }) => punch_in)
    // A report that was told late may be of a day that its own month has counted.
    const isCounted = (day: string) =>
      day < month && paidSince(books, person.id, monthOf(day))?.some(({ days }) => days.includes(day))
    const told = records.map(({ work_date }) => work_date).filter((day) => !isCounted(day))
    const days = [...new Set([...present.map(({ punch_date }) => punch_date), ...told])]
    const whole = { days: days.sort(), rules: rulesNow }
    // Settled for everybody else: what there is for this person comes with the next.
    if (isOver(books, person.id, month))
      return { ...whole, lines: records.map(pieceLine), carried: 0, overpaid: 0 }
    const settled = settledLines(person, month)
    const earned: PayLine[] = [
      ...records.map(pieceLine),
      ...settled.filter(({ kind }) => kind === 'arrears'),
      ...byTime(person, month, records),
      ...allowanceLines(person, month, records),
      ...(incomes.get(person.id) ?? [])
        .filter((income) => income.month === month)
        .map(({ id, amount, description, created_at }) => ({
          kind: 'income' as const,
          day: created_at.slice(0, 10),
          fen: fenOf(amount),
          source: id,
          name: description,
          created_at,
        })),
    ]
    const wanted = [
      ...fineLines(person, month),
      ...settled.filter(({ kind }) => kind === 'overpaid'),
      ...advanceLines(person, month),
    ]
    const taken = takenFrom(fenIn(earned), wanted)
    const leftOf = (kind: PayKind) => {
      const [had, has] = [wanted, taken].map((lines) => fenIn(lines.filter((line) => line.kind === kind)))
      return has! - had!
    }
    const lines = [...earned, ...taken]
    return { ...whole, lines, carried: leftOf('advance'), overpaid: leftOf('overpaid') }
  }

  /** A month is asked for again by the later ones, for what it leaves them. */
  const known = new Map<string, MonthLines>()
  function linesOf(person: Account, month: string): MonthLines {
    const key = `${person.id} ${month}`
    if (!known.has(key)) known.set(key, workOut(person, month))
    return known.get(key)!
  }
  return linesOf
}

/** What one day's work earned in fen, person by person; a month's salary belongs to no single day. */
export function dayWages(books: Books, day: string, userId?: number) {
  const who = userId ? { user_id: userId } : {}
  const records = ownRows(books, 'output', { ...who, work_date: day })
  const punches = ownRows(books, 'attendance', { ...who, punch_date: day })
  const people = new Set([...records, ...punches].map(({ user_id }) => user_id))
  return new Map(
    [...people].map((id) => {
      const own = <T extends { user_id: number }>(rows: T[]) => rows.filter(({ user_id }) => user_id === id)
      const isThere = own(records).length > 0 || own(punches).some(({ punch_in }) => punch_in)
      const terms = memberTerms(books, personOf(books, id))(day)
      const pieces = sum(own(records), ({ amount }) => fenOf(amount))
      return [id, pieces + sum(timeLines(terms, day, isThere, own(punches)), ({ fen }) => fen)]
    }),
  )
}

/** Whoever has a wage to get, also after ending his account. */
export const personOf = ({ db }: Books, id: number, nickname = ''): Account =>
  db.get('account', id) ?? { ...NEW_ACCOUNT, id, nickname, created_at: '' }

/** Everybody whom a month may owe something: those employed now, and those who left. */
export function peopleOf(books: Books, month: string): Account[] {
  const members = ownRows(books, 'account')
  const others = new Map([
    ...ownRows(books, 'other_income', { month }).map(({ user_id }) => [user_id, ''] as const),
    ...lateChangesFor(books, month).map(({ user_id }) => [user_id, ''] as const),
    ...ownRows(books, 'output', { salary_month: month }).map(
      ({ user_id, user_name }) => [user_id, user_name] as const,
    ),
    ...ownRows(books, 'exit')
      // Days after the approval of somebody's last month are paid with the next, whatever day was given as his last.
      .filter(({ created_at }) => monthAfter(monthOf(created_at)) >= month)
      .map(({ user_id, worker_name }) => [user_id, worker_name] as const),
  ])
  for (const { id } of members) others.delete(id)
  return [...members, ...[...others].map(([id, name]) => personOf(books, id, name))]
}
