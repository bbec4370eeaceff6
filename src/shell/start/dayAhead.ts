import { independentApi } from '@/core/api/independent'
import { salaryReportApi } from '@/core/api/factory/pay'
import { yearAndMonth } from '@/core/format/dates'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'

/**
 * Asks for what a worker looks at in a day besides his home, as long as there is a signal: where he stands there may be
 * none, and the application keeps what it was answered.
 */
export function askForTheDay() {
  const user = useUserStore()
  const month = currentSalaryMonth()
  if (!user.token || (user.isFactoryMode && !user.isWorkerOnly)) return
  return Promise.allSettled(
    user.isFactoryMode
      ? [
          salaryReportApi.getMySalary({ month }),
          salaryReportApi.getOtherIncome(yearAndMonth(month)),
          // Asked as his list asks: whoever has years behind him gets it from the service.
          useFactoryStore().fetchRecords({ page: 1, pageSize: 20 }),
        ]
      : [independentApi.getRecords({ month })],
  )
}
