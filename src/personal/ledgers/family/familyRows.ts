import { sumYuan } from '@/core/format/money'
import type { FamilyDaily, FamilyMemberRow } from '@/core/model/family'

const yuan = (value: unknown) => Number(value) || 0
const flag = (value: unknown) => Boolean(Number(value ?? 0))

/** The data of a response, which some gateways wrap once or twice more; empty if there is none. */
export function unwrapFamilyResponse<T extends object>(response: T | null | undefined): Partial<T> {
  const { data } = (response ?? {}) as { data?: { data?: T } & T }
  return data?.data ?? data ?? response ?? {}
}

export type FamilyMember = ReturnType<typeof normalizeFamilyMember>

/** A member with the totals of the requested period. */
export function normalizeFamilyMember(row: FamilyMemberRow) {
  const id = Number(row.userId ?? row.user_id ?? row.id)
  const status = row.status ?? 'ok'
  return {
    id,
    userId: id,
    nickname: row.name || row.nickname || `成员${id}`,
    role: row.role ?? 'member',
    wageVisible: flag(row.wageVisible ?? row.wage_visible),
    expenseVisible: flag(row.expenseVisible ?? row.expense_visible),
    detailVisible: flag(row.detailVisible ?? row.detail_visible),
    income: yuan(row.income),
    expense: yuan(row.expense),
    balance: yuan(row.balance),
    status,
    multiFactoryConflict: status === 'pending_multi_factory',
  }
}

/** Members from reloaded rows. For a row without totals, those already loaded are kept. */
export const updateMembers = (loadedMembers: FamilyMember[], rows: FamilyMemberRow[]): FamilyMember[] =>
  rows.map((row) => {
    const member = normalizeFamilyMember(row)
    const known = row.status === undefined && loadedMembers.find(({ id }) => id === member.id)
    if (!known) return member
    const { income, expense, balance, status, multiFactoryConflict } = known
    return { ...member, income, expense, balance, status, multiFactoryConflict }
  })

/** In yuan. */
export interface Sums {
  income: number
  expense: number
}
/** Sums as far as they are shared; hidden ones are undefined. */
export type VisibleSums = Partial<Sums & { balance: number }>

/** The sums that a member shares; hidden ones are undefined. In travel groups, income is 0, not hidden. */
export function visibleSums(member: FamilyMember, isEvent: boolean): VisibleSums {
  const income = isEvent || member.wageVisible ? member.income : undefined
  const expense = member.expenseVisible ? member.expense : undefined
  const isWhole = income !== undefined && expense !== undefined
  return { income, expense, balance: isWhole ? sumOf([member]).balance : undefined }
}

/** Texts for earned, spent and left over. A hidden part is named as such; the last text is then empty. */
export const sumTexts = ({ income, expense, balance }: VisibleSums, text: (yuan: number) => string) => ({
  earned: income === undefined ? '工资已隐藏' : `赚${text(income)}`,
  spent: expense === undefined ? '支出已隐藏' : `花${text(expense)}`,
  left: balance === undefined ? '' : `剩${text(balance)}`,
})

export interface FamilyYearMonth {
  month: number
  income: number
  expense: number
  /** Not settled for every member, so the year's totals leave the month out. */
  pending: boolean
}

/** Totals for each month. Members whose month isn't settled are left out, and the month is `pending`. */
export const buildYearMonths = (rows: FamilyMemberRow[]): FamilyYearMonth[] =>
  Array.from({ length: 12 }, (_, index) => {
    const month = index + 1
    const entries = rows.map(({ months }) => months?.find((entry) => Number(entry.month) === month))
    const settled = entries.filter((entry) => entry?.status === 'ok')
    return {
      month,
      ...sumOf(settled.map((entry) => ({ income: yuan(entry?.income), expense: yuan(entry?.expense) }))),
      pending: settled.length < entries.length,
    }
  })

/** Total income and expenses of the rows, and the balance. */
export function sumOf(rows: Sums[]) {
  const income = sumYuan(rows.map((row) => row.income))
  const expense = sumYuan(rows.map((row) => row.expense))
  return { income, expense, balance: sumYuan([income, -expense]) }
}

export interface FamilyDayRow {
  id: string
  /** Empty if the page already names the member. */
  ownerName: string
  kind: 'wage' | 'income' | 'expense'
  title: string
  /** In yuan, negative for expenses. */
  amount: number
}

/** A member's wages and ledger entries of a day, in one list. */
export const dayRows = ({ wageRows = [], bookRows = [] }: FamilyDaily): FamilyDayRow[] => [
  ...wageRows.map(({ id, note, quantity, amount }) => ({
    id: `w-${id}`,
    ownerName: '',
    kind: 'wage' as const,
    title: note || `记工#${id} ${quantity || ''}件`,
    amount: yuan(amount),
  })),
  ...bookRows.map(({ id, type, note, amount }) => ({
    id: `b-${id}`,
    ownerName: '',
    kind: type === 'income' ? ('income' as const) : ('expense' as const),
    title: note || `记账#${id}`,
    amount: type === 'income' ? yuan(amount) : -yuan(amount),
  })),
]

/** The validation error of a group's name; empty if it is valid. */
export function checkName(name: string): string {
  const length = [...name.trim()].length
  if (!length) return '组名不能为空'
  return length > 20 ? '组名最多20个字' : ''
}
