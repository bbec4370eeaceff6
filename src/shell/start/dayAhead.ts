import type { Router } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { advancesApi, salaryReportApi } from '@/core/api/factory/pay'
import { attendanceApi, staffApi } from '@/core/api/factory/people'
import { independentApi } from '@/core/api/independent'
import { monthOf, yearAndMonth } from '@/core/format/dates'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import { isRejection } from '@/core/http/errors'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { sessionStore } from '@/platform/device/storage'
import { isNativeApp } from '@/platform/hosts/native'
import { loadAhead } from '@/platform/page/loadAhead'

type Question = () => Promise<unknown>

/** Asked as the lists ask, or the copy would be of another question. */
const FIRST_PAGE = { page: 1, pageSize: 20 }

async function askForTeam() {
  const { group_id: id } = await factoryApi.leaderCheck()
  if (id) await Promise.all([factoryApi.groupRoster(id), staffApi.getGroupBoundProducts(id)])
}

/** What the pages ask that a worker may open in the course of a day, his home aside. */
function questionsOfMember(): Question[] {
  const { userInfo } = useUserStore()
  const factory = useFactoryStore()
  const month = currentSalaryMonth()
  const orders = (status: string) => () => factoryApi.dispatchOrders({ ...FIRST_PAGE, status })
  return [
    () => factoryApi.records({ user_id: userInfo?.id, pageSize: 20 }),
    () => factory.fetchRecords(FIRST_PAGE),
    () => salaryReportApi.getMySalary({ month }),
    () => salaryReportApi.getOtherIncome(yearAndMonth(month)),
    askForTeam,
    () => advancesApi.myList(FIRST_PAGE),
    () => factoryApi.shiftHandoversToday(),
    () => factoryApi.shiftHandovers(FIRST_PAGE),
    () => attendanceApi.today(),
    () => attendanceApi.getRules(),
    () => attendanceApi.records(monthOf()),
    ...(factory.productionMode === 'dispatch' ? [orders('pending'), orders('accepted,in_progress')] : []),
  ]
}

const PAGES = [
  'worker-records',
  'worker-salary',
  'worker-attendance',
  'worker-borrowing',
  'shift-handover',
  'group-report',
]

/** The native app finds them on the device. */
async function loadPages(router: Router) {
  for (const page of PAGES) {
    const load = router.resolve(`/factory/${page}`).matched.at(-1)?.components?.default
    if (typeof load === 'function') await loadAhead(load as Question)
  }
}

const DONE = 'day_ahead'

/**
 * Asks for what a worker looks at in a day besides his home, as long as there is a signal: where he stands there may be
 * none, and the device keeps what it was answered. One after the other: whatever he does meanwhile comes first.
 */
export async function askForTheDay(router: Router) {
  const user = useUserStore()
  const day = `${monthOf()} ${new Date().getDate()} ${user.token.slice(-8)}`
  if (!isNativeApp() && sessionStore.get(DONE) === day) return
  const questions = user.isFactoryMode
    ? questionsOfMember()
    : [() => independentApi.getRecords({ month: monthOf() }), () => independentApi.getWorkPlaces()]
  let isWhole = true
  for (const ask of questions) isWhole = (await ask().then(() => true, isRejection)) && isWhole
  if (user.isFactoryMode && !isNativeApp()) await loadPages(router)
  if (isWhole) sessionStore.set(DONE, day)
}
