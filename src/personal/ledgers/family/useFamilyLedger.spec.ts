/*
 * Tests the family ledger store together with the row helpers it uses, with the API calls replaced
 * by spies. Most tests queue a response, load it through the store and read the computed totals.
 * The later ones hold responses back or make them fail, to check that late answers are ignored and
 * that failed days can be loaded again.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { familyApi } from '@/core/api/family'
import type { FamilyDaily, FamilyMemberRow, FamilyOverview } from '@/core/model/family'
import { checkName, normalizeFamilyMember, sumTexts } from './familyRows'
import { lockedReason, useFamilyLedger } from './useFamilyLedger'
import { forgetStores } from '@/core/stores/defineStore'

const group = { id: 1, name: '咱家', type: 'family' as const, tier: 'family' as const }
const row = (user_id: number, more: Partial<FamilyMemberRow> = {}): FamilyMemberRow => ({
  user_id,
  wage_visible: 1,
  expense_visible: 1,
  detail_visible: 1,
  status: 'ok',
  ...more,
})

let ledger: ReturnType<typeof useFamilyLedger>
// The store keeps its data and selection between uses, so each test needs a new one. Selecting the
// group first matters: a response with the same group id then changes its type without clearing
// the members.
beforeEach(() => {
  vi.restoreAllMocks()
  forgetStores()
  ledger = useFamilyLedger()
  ledger.selectGroup(group)
})
/**
 * Answers a single call, so it is needed before each load.
 */
const answerOverview = (response: FamilyOverview) =>
  vi.spyOn(familyApi, 'getOverview').mockResolvedValueOnce(response)

it('reads member fields in snake case and camel case', () => {
  expect(normalizeFamilyMember({ user_id: 7, wage_visible: 1 })).toEqual({
    id: 7,
    userId: 7,
    nickname: '成员7',
    role: 'member',
    wageVisible: true,
    expenseVisible: false,
    detailVisible: false,
    income: 0,
    expense: 0,
    balance: 0,
    status: 'ok',
    multiFactoryConflict: false,
  })
  // Camel case wins over snake case if both are present, and an empty name falls back to the
  // nickname.
  const other = normalizeFamilyMember({ userId: 8, user_id: 7, name: '', nickname: '阿秀', wageVisible: 0 })
  expect(other).toMatchObject({ id: 8, nickname: '阿秀', wageVisible: false })
})

it.each([
  ['', '组名不能为空'],
  ['  ', '组名不能为空'],
  ['🏠'.repeat(20), ''],
  ['家'.repeat(21), '组名最多20个字'],
])('checks the group name %j', (name, wrong) => expect(checkName(name)).toBe(wrong))

it('leaves a month out of the year until it is settled for all members', async () => {
  const months = [
    { month: 1, status: 'ok', income: '100.10', expense: 0.2 },
    { month: 2, status: 'ok', income: 50, expense: 0 },
    { month: 3, status: 'ok', income: 70, expense: 0 },
  ]
  // February is pending for this member and March is missing. Both leave the month unsettled, so
  // the year's totals consist of January alone: 200.2 - 0.4 = 199.8.
  const other = [months[0]!, { month: 2, status: 'pending_multi_factory', income: 9000, expense: 0 }]
  answerOverview({ members: [row(7, { months }), row(8, { months: other })] })
  await ledger.loadOverview('year')
  expect(ledger.yearMonths.slice(0, 3)).toMatchObject([
    { income: 200.2, expense: 0.4, pending: false },
    { income: 50, pending: true },
    { income: 70, pending: true },
  ])
  expect(ledger.yearTotals).toEqual({ income: 200.2, expense: 0.4, balance: 199.8 })
})

it('adds up what members share, without a balance if a member hides a part', async () => {
  const month = { month: 1, status: 'ok', income: 441, expense: 300 }
  const both = { income: 441, expense: 300, months: [month] }
  // This member hides wages but shares expenses.
  const hidden = { income: 0, expense: 465.15, wage_visible: 0 as const }
  const members = [row(7, both), row(8, { ...hidden, months: [{ ...month, income: 0, expense: 465.15 }] })]
  answerOverview({ members })
  await ledger.loadOverview('year')
  // Income stays visible because one member shares it. The balance doesn't, as it would pass for
  // the whole group's: 441 - 765.15 leaves out the hidden wages.
  const shown = { income: 441, expense: 765.15, balance: undefined }
  expect(ledger.visibleTotals(ledger.yearTotals)).toEqual(shown)
  expect(ledger.visibleTotals(ledger.yearMonths[0]!)).toEqual(shown)
  answerOverview({ members })
  await ledger.loadOverview()
  expect(ledger.visibleTotals(ledger.monthTotals)).toEqual(shown)
  const texts = ledger.memberRows.map(({ visible }) => Object.values(sumTexts(visible, String)))
  expect(texts).toEqual([
    ['赚441', '花300', '剩141'],
    ['工资已隐藏', '花465.15', ''],
  ])
  // All members hide their wages: the sum is unknown, not 0.
  answerOverview({ members: members.slice(1) })
  await ledger.loadOverview()
  expect(ledger.visibleTotals(ledger.monthTotals)).toEqual({ ...shown, income: undefined, expense: 465.15 })
  // Travel groups have no wages, so none are hidden.
  answerOverview({ group: { ...group, type: 'event' }, members })
  await ledger.loadOverview()
  expect([ledger.hiddenMembers, ledger.monthTotals.expense]).toEqual([0, 765.15])
})

it('splits travel expenses among all members, including those whose month is not settled', async () => {
  const members = [
    row(7, { expense: 60 }),
    row(8, { expense: 30 }),
    row(9, { expense: 900, status: 'pending_multi_factory' }),
  ]
  answerOverview({ group: { ...group, type: 'event' }, members })
  await ledger.loadOverview()
  // The unsettled member's 900 is left out of the total, but the member still counts for the
  // split: 90 / 3 = 30.
  expect(ledger.monthTotals).toMatchObject({ expense: 90, skipped: 1 })
  expect(ledger.eventSplit).toEqual({ members: 3, expense: 90, average: 30 })
  expect(lockedReason(ledger.members[2])).toBe('该成员本月多厂待确认，暂不计入')
})

it('ignores a year that is loaded after the user opened a month', async () => {
  let answerYear: (response: FamilyOverview) => void = () => {}
  vi.spyOn(familyApi, 'getOverview').mockReturnValueOnce(new Promise((resolve) => (answerYear = resolve)))
  // The year is requested first and stays unanswered, so the month's request becomes the newest
  // one.
  const late = ledger.loadOverview('year')
  ledger.drillMonth(3)
  answerOverview({ members: [row(7, { income: 100 })] })
  await ledger.loadOverview('month')
  // Answering the older request now must not replace the month's 100 with 1200.
  answerYear({ members: [row(7, { income: 1200, months: [] })] })
  await late
  expect(ledger.monthTotals.income).toBe(100)

  // The member list has no totals: those of the month are kept.
  vi.spyOn(familyApi, 'getMembers').mockResolvedValue({ members: [{ user_id: 7, detail_visible: 0 }] })
  await ledger.loadMembers()
  expect(ledger.members[0]).toMatchObject({ income: 100, detailVisible: false })
})

it("never shows one member's days under another member's name", async () => {
  answerOverview({ members: [row(7), row(8)] })
  await ledger.loadOverview()
  const answers: ((day: FamilyDaily) => void)[] = []
  vi.spyOn(familyApi, 'getMemberDaily').mockImplementation(
    () => new Promise((resolve) => answers.push(resolve)),
  )
  // The month is fixed, because loadDays stops at today and the number of days would otherwise
  // vary.
  ledger.selectedYear = 2026
  ledger.drillMonth(2)
  ledger.drillMember(7)
  // Not awaited, as the requests stay open until the test answers them.
  void ledger.loadDays()
  ledger.drillMember(8)
  for (const response of answers) response({ wageRows: [{ id: 1, note: '轴套 20件', amount: 88 }] })
  // Lets the answered promises run their handlers; before that, the list would be empty in any
  // case.
  await new Promise((resolve) => setTimeout(resolve))
  expect(ledger.dailyDates).toEqual([])

  const earlierRequests = answers.length
  void ledger.loadDays()
  await vi.waitFor(() => expect(answers.length).toBeGreaterThan(earlierRequests))
  // This is the first request for member 8, so it belongs to February 1. The rest of its batch
  // stays open, which shows that a day appears without waiting for the others.
  answers[earlierRequests]!({
    wageRows: [{ id: 1, note: '', quantity: 20, amount: '50.5' }],
    bookRows: [{ id: 2, type: 'expense', note: '买菜', amount: 20 }],
  })
  await vi.waitFor(() => expect(ledger.dailyDates).toEqual(['2026-02-01']))
  ledger.drillDay('2026-02-01')
  expect(ledger.visibleDaily).toMatchObject([
    { id: 'w-1', kind: 'wage', title: '记工#1 20件', amount: 50.5 },
    { id: 'b-2', kind: 'expense', title: '买菜', amount: -20 },
  ])
  // The sign of each amount decides its side: 50.5 is income, and -20 counts as an expense of 20.
  expect(ledger.dayTotals).toEqual({ income: 50.5, expense: 20, balance: 30.5 })
  // The id is the same, so the selected day and its entries stay; only the wage row is hidden in a
  // travel group.
  ledger.selectGroup({ ...group, type: 'event' })
  expect(ledger.visibleDaily).toHaveLength(1)
})

it('keeps the loaded days, and requests only the missing ones again', async () => {
  answerOverview({ members: [row(7)] })
  await ledger.loadOverview()
  ledger.selectedYear = 2026
  ledger.drillMonth(2)
  ledger.drillMember(7)
  const getDaily = vi.spyOn(familyApi, 'getMemberDaily').mockImplementation(async (_, { date }) => {
    // The other days of this batch succeed, so loading goes on to the end of the month.
    if (date === '2026-02-10') throw new Error('网络错误')
    return { wageRows: [{ id: 1, note: '轴套', amount: 88 }] }
  })
  await ledger.loadDays()
  expect(ledger.dailyDates).toHaveLength(27)
  expect(ledger.missingDays).toEqual(['2026-02-10'])
  // mockClear resets the count of calls; the new response replaces the failing implementation.
  getDaily.mockClear().mockResolvedValue({ wageRows: [{ id: 2, note: '垫片', amount: 5 }] })
  await ledger.loadMissingDays()
  expect(getDaily).toHaveBeenCalledTimes(1)
  expect([ledger.dailyDates.length, ledger.missingDays.length]).toEqual([28, 0])

  // Without a connection, it doesn't try all days.
  ledger.drillMember(7)
  getDaily.mockClear().mockRejectedValue(new Error('网络错误'))
  await expect(ledger.loadDays()).rejects.toThrow('网络错误')
  // The first batch of 6 fails as a whole, which ends the loop. All 28 days then count as missing,
  // so the error is thrown.
  expect(getDaily.mock.calls.length).toBeLessThan(10)
})
