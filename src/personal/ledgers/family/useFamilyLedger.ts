import { computed, ref, shallowRef } from 'vue'
import { familyApi } from '@/core/api/family'
import { dayAfter, monthOf, todayIsoDate, yearAndMonth } from '@/core/format/dates'
import { formatNumberGrouped, formatYuanText } from '@/core/format/money'
import type { FamilyGroup, FamilyOverview } from '@/core/model/family'
import { defineStore } from '@/core/stores/defineStore'
import { idOf, useUserStore } from '@/core/stores/user'
import {
  buildYearMonths,
  dayRows,
  type FamilyDayRow,
  type FamilyMember,
  type FamilyYearMonth,
  normalizeFamilyMember,
  visibleSums,
  type VisibleSums,
  type Sums,
  sumOf,
  unwrapFamilyResponse,
  updateMembers,
} from './familyRows'

/** Number of days loaded in parallel. */
const PARALLEL_DAYS = 6

const noGroup = (): FamilyGroup => ({ id: undefined, name: '', type: 'family', tier: '' })

/** Why a member's days aren't shown; empty if there is no reason. */
export function lockedReason(member?: FamilyMember): string {
  if (member?.multiFactoryConflict) return '该成员本月多厂待确认，暂不计入'
  return !member || member.detailVisible ? '' : '该成员仅开放汇总，明细未放开'
}

/**
 * The ledger of a family group, with what is selected in it: year, month, member and day. The selection is
 * kept when the user leaves the page. The figures are read-only.
 */
export const useFamilyLedger = defineStore(() => {
  const group = ref(noGroup())
  const myGroups = shallowRef<Required<FamilyGroup>[]>([])
  const members = ref<FamilyMember[]>([])
  const yearMonths = shallowRef<FamilyYearMonth[]>([])
  /** The selected member's entries by date. */
  const dailyMap = ref<Record<string, FamilyDayRow[]>>({})
  /** Days that failed to load. */
  const missingDays = shallowRef<string[]>([])
  const level = ref<'year' | 'month' | 'member' | 'day'>('year')
  const { year, month } = yearAndMonth(monthOf())
  const selectedYear = ref(year)
  const selectedMonth = ref(month)
  const selectedMemberId = ref('')
  const selectedDate = ref('')
  const maskAmounts = ref(false)

  const isEventGroup = computed(() => group.value.type === 'event')
  const yearTotals = computed(() => sumOf(yearMonths.value.filter(({ pending }) => !pending)))
  const user = useUserStore()
  const isOwn = (member?: FamilyMember) =>
    member !== undefined && String(member.id) === String(idOf(user.userInfo))
  /** Members can always see their own details. */
  const canViewDetail = (member?: FamilyMember) => Boolean(member?.detailVisible) || isOwn(member)
  const memberRows = computed(() =>
    members.value.map((member) => ({
      ...member,
      balance: sumOf([member]).balance,
      visible: visibleSums(member, isEventGroup.value),
      locked: !canViewDetail(member),
      excluded: member.multiFactoryConflict,
    })),
  )
  const counted = computed(() => memberRows.value.filter(({ excluded }) => !excluded))
  const monthTotals = computed(() => ({
    ...sumOf(counted.value),
    skipped: memberRows.value.length - counted.value.length,
  }))
  /** Number of members who hide their wages or expenses. */
  const hiddenMembers = computed(
    () => counted.value.filter(({ visible }) => visible.balance === undefined).length,
  )
  /** The sums without unknown ones: the balance if any member hides a part, a part if all members hide it. */
  function visibleTotals({ income, expense }: Sums): VisibleSums {
    const isShared = (part: keyof Sums) =>
      !counted.value.length || counted.value.some(({ visible }) => visible[part] !== undefined)
    return {
      income: isShared('income') ? income : undefined,
      expense: isShared('expense') ? expense : undefined,
      balance: hiddenMembers.value ? undefined : sumOf([{ income, expense }]).balance,
    }
  }
  /** Equal shares of the travel expenses. Members settle them among themselves. */
  const eventSplit = computed(() => {
    if (!isEventGroup.value) return undefined
    const [count, { expense }] = [members.value.length, monthTotals.value]
    return { members: count, expense, average: count ? expense / count : 0 }
  })
  const selectedMember = computed(() =>
    memberRows.value.find(({ id }) => String(id) === selectedMemberId.value),
  )
  /** The user's own row among the members. */
  const ownRow = computed(() => members.value.find(isOwn))
  const selectedPeriod = computed(
    () => `${selectedYear.value}-${String(selectedMonth.value).padStart(2, '0')}`,
  )
  const visibleDaily = computed(() => {
    if (!canViewDetail(selectedMember.value)) return []
    const rows = dailyMap.value[selectedDate.value] ?? []
    return rows.filter(({ kind }) => kind !== 'wage' || !isEventGroup.value)
  })
  const dayTotals = computed(() =>
    sumOf(
      visibleDaily.value.map(({ amount }) => ({
        income: Math.max(0, amount),
        expense: Math.max(0, -amount),
      })),
    ),
  )
  const dailyDates = computed(() =>
    Object.keys(dailyMap.value)
      .filter((date) => date.startsWith(selectedPeriod.value) && dailyMap.value[date]!.length)
      .sort(),
  )
  /** An amount for lists; the user can mask these. */
  const fmt = (amount: number) => (maskAmounts.value ? '***' : formatNumberGrouped(amount))
  const amountText = (amount: number) => formatYuanText(fmt(amount))

  let newest = 0
  /** Returns undefined if a newer request was made meanwhile, so that a late response replaces nothing. */
  async function latest<T extends object>(request: Promise<T>): Promise<Partial<T> | undefined> {
    const mine = ++newest
    const response = unwrapFamilyResponse(await request)
    return mine === newest ? response : undefined
  }

  function selectGroup(chosen: FamilyGroup) {
    if (chosen.id !== group.value.id) {
      newest++
      members.value = []
      yearMonths.value = []
      dailyMap.value = {}
      level.value = 'year'
    }
    const { id, name, type, tier } = chosen
    group.value = { id, name, type, tier }
  }

  /** Keeps the selected group as long as the user belongs to it. */
  async function loadMyGroups() {
    const { groups } = unwrapFamilyResponse(await familyApi.getMyGroups())
    myGroups.value = Array.isArray(groups) ? groups : []
    const current = myGroups.value.find(({ id }) => id === group.value.id) ?? myGroups.value[0]
    selectGroup(current ?? noGroup())
    return myGroups.value
  }

  function takeOverview(response: Partial<FamilyOverview>, isYear: boolean) {
    if (response.group) selectGroup(response.group)
    if (!Array.isArray(response.members)) return
    members.value = response.members.map(normalizeFamilyMember)
    if (isYear && Array.isArray(response.members[0]?.months))
      yearMonths.value = buildYearMonths(response.members)
  }

  async function loadOverview(scope: 'year' | 'month' = 'month') {
    const isYear = scope === 'year'
    const request = familyApi.getOverview({
      groupId: group.value.id!,
      year: selectedYear.value,
      month: isYear ? undefined : selectedMonth.value,
    })
    const response = await latest(request)
    if (response) takeOverview(response, isYear)
    return response
  }

  /** Reloads the members and what they share. */
  async function loadMembers() {
    const groupId = group.value.id
    const { members: rows } = unwrapFamilyResponse(await familyApi.getMembers(groupId!))
    if (groupId === group.value.id && Array.isArray(rows)) members.value = updateMembers(members.value, rows)
    return members.value
  }

  async function loadDaily(memberId: string, date: string) {
    const groupId = group.value.id!
    const response = unwrapFamilyResponse(await familyApi.getMemberDaily(Number(memberId), { groupId, date }))
    if (memberId === selectedMemberId.value && groupId === group.value.id)
      dailyMap.value[date] = dayRows(response)
    return response
  }

  /** Loads days of the selected member. Those that fail are kept as missing; the others are shown. */
  async function loadDaysOf(days: string[]) {
    const [memberId, month] = [selectedMemberId.value, selectedPeriod.value]
    const isWanted = () => memberId === selectedMemberId.value && month === selectedPeriod.value
    const missing: string[] = []
    let failure: unknown
    for (let from = 0; from < days.length && isWanted(); from += PARALLEL_DAYS) {
      const batch = days.slice(from, from + PARALLEL_DAYS)
      const failed: string[] = []
      const fail = (day: string) => (reason: unknown) => {
        failure = reason
        failed.push(day)
      }
      await Promise.all(batch.map((day) => loadDaily(memberId, day).catch(fail(day))))
      // If a whole batch fails, there is no connection, and the rest isn't tried.
      missing.push(...(failed.length === batch.length ? days.slice(from) : failed))
      if (failed.length === batch.length) break
    }
    if (!isWanted()) return false
    missingDays.value = missing
    if (missing.length === days.length && days.length) throw failure
    return true
  }

  /** Loads the selected member's days of the selected month, up to today. */
  function loadDays() {
    const month = selectedPeriod.value
    const days: string[] = []
    for (let day = `${month}-01`; day.startsWith(month) && day <= todayIsoDate(); day = dayAfter(day))
      days.push(day)
    return loadDaysOf(days)
  }

  function drillMonth(month: number) {
    selectedMonth.value = month
    level.value = 'month'
  }
  function drillMember(id: number | string) {
    selectedMemberId.value = String(id)
    dailyMap.value = {}
    missingDays.value = []
    level.value = 'member'
  }
  function drillDay(date: string) {
    selectedDate.value = date
    level.value = 'day'
  }

  return {
    group,
    myGroups,
    members,
    yearMonths,
    dailyMap,
    missingDays,
    level,
    selectedYear,
    selectedMonth,
    selectedMemberId,
    selectedDate,
    selectedPeriod,
    maskAmounts,
    isEventGroup,
    yearTotals,
    memberRows,
    hiddenMembers,
    visibleTotals,
    monthTotals,
    eventSplit,
    selectedMember,
    ownRow,
    canViewDetail,
    visibleDaily,
    dayTotals,
    dailyDates,
    fmt,
    amountText,
    selectGroup,
    loadMyGroups,
    loadOverview,
    loadMembers,
    loadDays,
    loadMissingDays: () => loadDaysOf(missingDays.value),
    drillMonth,
    backToYear: () => void (level.value = 'year'),
    drillMember,
    backToMonth: () => void (level.value = 'month'),
    drillDay,
    backToMember: () => void (level.value = 'member'),
    toggleMask: () => void (maskAmounts.value = !maskAmounts.value),
  }
})
