import type { Account, AccountFields } from '../../../accounts'
import { addDays, daysOfMonth } from '../../../clock'
import type { Fields, Row } from '../../../database'
import { fenOf, sum, tidy, wholeFen } from '../../../fields'
import { membersOf } from '../people/members'
import { type OutputRecord, quantitiesOf } from '../work/output'
import { type Allowance, configOf } from '../base/settings'
import { type Books, byId, groupBy, ownRows, yuanOf } from '../base/shared'

export interface Attendance extends Fields {
  user_id: number
  punch_date: string
  punch_in: string | null
  punch_out: string | null
  late_minutes: number
  early_minutes: number
  fine_amount: number
}
interface Leave extends Fields {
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
}

/** What comes beside the wage for the work itself, line by line. */
export interface Extra {
  id: number | string
  amount: number
  description: string
  created_at: string
}

/** How one month of a person is paid, in yuan. */
export interface MonthPay {
  /** Days on which the person punched in or reported output. */
  work_days: number
  total_quantity: number
  /** One figure a unit. */
  quantities: { quantity: number; unit: string }[]
  /** Earned by the piece, or else by time. */
  piece_amount: number
  base_amount: number
  extras: Extra[]
  other_income: number
  borrow_deduct: number
  attendance_fine: number
  fine_items: { date: string; late_minutes: number; early_minutes: number; amount: number }[]
  /** Before deductions, and after them. */
  total_amount: number
  net_amount: number
}

/** The day on which a shift of these hours began, if the moment lies in one. */
export function shiftDay(
  { start_time: from, end_time: to }: Pick<Allowance, 'start_time' | 'end_time'>,
  moment: string,
) {
  const [day, time] = [moment.slice(0, 10), moment.slice(11, 16)]
  if (from < to) return time >= from && time <= to ? day : undefined
  if (time >= from) return day
  return time <= to ? addDays(day, -1) : undefined
}

/** Days off that cost nothing. */
const REST = ['休班', '排休', '调休', 'rest', 'off']

/** The days of the month that were taken off and are not paid. */
export const leaveDays = (leaves: Leave[], month: string) =>
  daysOfMonth(month).filter((day) =>
    leaves.some(
      ({ type, status, start_date, end_date }) =>
        status === 'approved' && !REST.includes(type.trim()) && start_date <= day && day <= end_date,
    ),
  ).length

interface MonthlyTerms {
  /** How many days the salary stands for. */
  days: number
  leave: number
  /** The part of the month in which the person was employed. */
  employed: number
}

/** A month's salary in fen: days of rest are free, only leave is taken off. */
export const monthlySalary = (fen: number, { days, leave, employed }: MonthlyTerms) =>
  Math.max(0, wholeFen(fen * employed - (fen * leave) / days))

const hoursBetween = ({ punch_in, punch_out }: Attendance) => {
  if (!punch_in || !punch_out) return 0
  const minutes = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3, 5))
  return ((minutes(punch_out) - minutes(punch_in) + 1440) % 1440) / 60
}
export const hoursWorked = (days: Attendance[]) => tidy(sum(days, hoursBetween))

/** When the worker or his team told the output; what the office enters for him says nothing about his hours. */
const reportedAt = ({ work_time, created_at, reported_by, user_id, group_report_id }: Row<OutputRecord>) =>
  work_time ? String(work_time) : reported_by === user_id || group_report_id ? created_at : ''

/** Works out what people earned in a month, from everything that was written down about them. */
export function monthPays(books: Books) {
  const { values: config } = configOf(books)
  const byPerson = <T extends { user_id: number }>(kind: string) =>
    groupBy(ownRows<T>(books, kind), ({ user_id }) => user_id)
  const outputs = byPerson<OutputRecord>('output')
  const punches = byPerson<Attendance>('attendance')
  const leaves = byPerson<Leave>('leave_request')
  const incomes = byPerson<OtherIncome>('other_income')
  const advances = byPerson<Advance>('borrowing_request')
  const exits = byPerson<{ user_id: number; date: string; status: string }>('exit')
  const allowances = ownRows<Allowance>(books, 'allowance').filter(({ enabled }) => enabled)
  const fullMonth = config.full_attendance_enabled === '1'

  /** Each allowance once a shift, paid with the month of the first report in it. */
  function allowancesFor(records: Row<OutputRecord>[], month: string): Extra[] {
    return allowances.flatMap((rule) => {
      const shifts = new Map<string, string>()
      for (const record of records) {
        const day = shiftDay(rule, reportedAt(record))
        if (day && !shifts.has(day)) shifts.set(day, record.salary_month)
      }
      const count = [...shifts.values()].filter((each) => each === month).length
      const amount = yuanOf(fenOf(rule.amount) * count)
      const description = `${rule.name} ${count}班`
      return count
        ? [{ id: `allowance-${rule.id}`, amount, description, created_at: `${month}-01 00:00:00` }]
        : []
    })
  }

  return (member: Account, month: string): MonthPay => {
    const { id, salary_type, daily_salary, monthly_salary, hourly_rate } = member
    const all = outputs.get(id) ?? []
    const records = all.filter(({ salary_month }) => salary_month === month)
    const attendance = (punches.get(id) ?? []).filter(({ punch_date }) => punch_date.startsWith(month))
    const present = attendance.filter(({ punch_in }) => punch_in)
    const days = new Set([
      ...present.map(({ punch_date }) => punch_date),
      ...records.map(({ work_date }) => work_date),
    ]).size

    const calendar = daysOfMonth(month)
    const joined = String(member.joined_at ?? '').slice(0, 10)
    const left = member.factory_id === books.factoryId ? undefined : exits.get(id)?.at(-1)?.date
    const employedDays = calendar.filter((day) => day >= joined && (!left || day <= left)).length
    const leave = leaveDays(leaves.get(id) ?? [], month)
    const piece = sum(records, ({ amount }) => fenOf(amount))
    const byTime = {
      piece: () => 0,
      daily: () => fenOf(daily_salary) * days,
      hourly: () => wholeFen(fenOf(hourly_rate) * hoursWorked(present)),
      monthly: () =>
        monthlySalary(fenOf(monthly_salary), {
          days: (fullMonth && Number(config.full_attendance_days)) || calendar.length,
          leave,
          employed: employedDays / calendar.length,
        }),
    }
    const base = byTime[salary_type]()

    const extras: Extra[] = [
      ...(incomes.get(id) ?? [])
        .filter((income) => income.month === month)
        .map(({ id: incomeId, amount, description, created_at }) => ({
          id: incomeId,
          amount,
          description,
          created_at,
        })),
      ...allowancesFor(all, month),
    ]
    const bonus = Number(config.full_attendance_bonus) || 0
    const wasThere = salary_type === 'monthly' && !leave && employedDays === calendar.length
    if (base && fullMonth && bonus && wasThere)
      extras.push({
        id: 'full-attendance',
        amount: bonus,
        description: '满勤奖',
        created_at: `${month}-01 00:00:00`,
      })

    const fines = attendance.filter(({ fine_amount }) => config.attendance_enabled === '1' && fine_amount > 0)
    const borrowed = (advances.get(id) ?? []).filter(
      ({ deduct_month, status }) => deduct_month === month && ['approved', 'deducted'].includes(status),
    )
    const other = sum(extras, ({ amount }) => fenOf(amount))
    const borrow = sum(borrowed, ({ amount }) => fenOf(amount))
    const fine = sum(fines, ({ fine_amount }) => fenOf(fine_amount))
    const total = piece + base + other
    return {
      work_days: days,
      total_quantity: tidy(sum(records, ({ quantity }) => quantity)),
      quantities: quantitiesOf(records).quantities,
      piece_amount: yuanOf(piece),
      base_amount: yuanOf(base),
      extras,
      other_income: yuanOf(other),
      borrow_deduct: yuanOf(borrow),
      attendance_fine: yuanOf(fine),
      fine_items: fines.map(({ punch_date, late_minutes, early_minutes, fine_amount }) => ({
        date: punch_date,
        late_minutes,
        early_minutes,
        amount: fine_amount,
      })),
      total_amount: yuanOf(total),
      net_amount: yuanOf(total - borrow - fine),
    }
  }
}

/** Who may have wages to get for a month: those employed now, and those who left with work unpaid. */
export function peopleOf(books: Books, month: string): Account[] {
  const members = membersOf(books)
  const known = byId(members)
  const others = new Set(
    ownRows<OutputRecord>(books, 'output', { salary_month: month })
      .map(({ user_id }) => user_id)
      .filter((id) => !known.has(id)),
  )
  return [...members, ...[...others].flatMap((id) => books.db.get<AccountFields>('account', id) ?? [])]
}
