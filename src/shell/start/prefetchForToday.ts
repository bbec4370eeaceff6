import type { Router } from 'vue-router'
import { bookkeepingApi } from '@/core/api/bookkeeping'
import { borrowingApi } from '@/core/api/borrowing'
import { factoryApi } from '@/core/api/factory'
import { advancesApi, salaryRateApi, salaryReportApi } from '@/core/api/factory/pay'
import { attendanceApi, staffApi } from '@/core/api/factory/people'
import { independentApi } from '@/core/api/independent'
import { monthOf, todayIsoDate, yearAndMonth } from '@/core/format/dates'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import { isRejection } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { StaffMember } from '@/core/model/people/staff'
import { ENTERS_FOR_OTHERS } from '@/core/model/work/shopFloor'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { sessionStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import { build } from '@/platform/page/build'
import { loadAhead } from '@/platform/page/loadAhead'

type RequestSender = () => Promise<unknown>

/** The lists' own parameters: with others, their requests wouldn't find the cached responses. */
const FIRST_PAGE = { page: 1, pageSize: 20 }

async function loadTeam() {
  const { group_id: id } = await factoryApi.leaderCheck()
  if (id) await Promise.all([factoryApi.groupRoster(id), staffApi.getGroupBoundProducts(id)])
}

/** Requests of the page 账本, which every worker has. */
function billRequests(): RequestSender[] {
  const month = monthOf()
  return [
    () => bookkeepingApi.getBookkeepingList({ month }),
    () => bookkeepingApi.getBookkeepingStats({ month }),
    () => bookkeepingApi.getBookkeepingTrend(),
    () => bookkeepingApi.getBookkeepingBalance(),
    () => independentApi.getStats(yearAndMonth(month)),
    () => borrowingApi.listBorrowing({ page: 1, pageSize: 500 }),
  ]
}

function independentRequests(): RequestSender[] {
  const month = monthOf()
  return [
    () => independentApi.getRecords({ month }),
    () => independentApi.getWorkPlaces(),
    () => independentApi.getAttendanceLogs({ month }),
    () => independentApi.getDailyWages(yearAndMonth(month)),
  ]
}

/** Requests of the pages that a factory's worker may open during the day, except the home page. */
function workerRequests(): RequestSender[] {
  const { userInfo } = useUserStore()
  const factory = useFactoryStore()
  const month = currentSalaryMonth()
  const orders = (status: string) => () => factoryApi.dispatchOrders({ ...FIRST_PAGE, status })
  return [
    () => factoryApi.records({ user_id: userInfo?.id, pageSize: 20 }),
    () => factory.fetchRecords(FIRST_PAGE),
    () => salaryReportApi.getMySalary({ month }),
    () => salaryReportApi.getOtherIncome(yearAndMonth(month)),
    () => factory.fetchSalaries({ page: 1, pageSize: 10, month }),
    () => salaryRateApi.getBindings({ user_id: userInfo?.id, factory_id: factory.factoryId ?? undefined }),
    loadTeam,
    () => advancesApi.myList(FIRST_PAGE),
    () => factoryApi.shiftHandoversToday(),
    () => factoryApi.shiftHandovers(FIRST_PAGE),
    () => attendanceApi.today(),
    () => attendanceApi.getRules(),
    () => attendanceApi.records(monthOf()),
    ...(factory.productionMode === 'dispatch' ? [orders('pending'), orders('accepted,in_progress')] : []),
  ]
}

/** Requests for 代填产量 on the dashboard: staff, settings, and the products of each team. */
function officeRequests(): RequestSender[] {
  const user = useUserStore()
  const factory = useFactoryStore()
  if (ENTERS_FOR_OTHERS.every(user.lacks)) return []
  async function loadTeamProducts() {
    const staff = readList<StaffMember>(await factory.fetchStaff())
    for (const team of new Set(staff.flatMap(({ group_id }) => group_id || []))) {
      await staffApi.getGroupProducts(team)
    }
  }
  return [factory.fetchProducts, factory.loadConfig, loadTeamProducts]
}

const OWN_PAGES = ['/bill', '/mine', '/records', '/attendance', '/today-salary', '/today-production']
const MEMBERS_PAGES = [
  '/factory/worker-records',
  '/factory/worker-salary',
  '/my-salary',
  '/factory/worker-attendance',
  '/factory/worker-borrowing',
  '/factory/shift-handover',
  '/factory/group-report',
  '/factory/worker-dispatch',
  '/factory/bill',
  '/factory/mine',
]

/** Loads the code of these pages. The native application has it on the device. */
async function loadPages(router: Router, pages: string[]) {
  for (const page of pages) {
    const load = router.resolve(page).matched.at(-1)?.components?.default
    if (typeof load === 'function') await loadAhead(load as RequestSender)
  }
}

const LOADED_DAY_KEY = 'day_ahead'

/**
 * Loads in advance what a worker opens during the day, or what the boss and the office need to enter output
 * for workers, because the shop floor may have no signal. A browser tab does this once a day, and again after
 * an update. Requests are sent one by one, so that they don't delay the user's own.
 */
export async function prefetchForToday(router: Router) {
  const user = useUserStore()
  const day = `${todayIsoDate()} ${user.token.slice(-8)} ${build.sourceDigest}`
  if (!isNativeApp() && sessionStore.get(LOADED_DAY_KEY) === day) return
  const isOffice = user.isFactoryMode && !user.isWorkerOnly
  const requests = isOffice
    ? officeRequests()
    : [...(user.isFactoryMode ? workerRequests() : independentRequests()), ...billRequests()]
  let isComplete = true
  for (const send of requests) isComplete = (await send().then(() => true, isRejection)) && isComplete
  if (!isOffice && !isNativeApp()) await loadPages(router, user.isFactoryMode ? MEMBERS_PAGES : OWN_PAGES)
  if (isComplete) sessionStore.set(LOADED_DAY_KEY, day)
}
