/*
 * Checks which edit `save` sends and which wages are shown after it. The service is replaced by
 * mocks, so the tests read the edit from the third argument of the last update. The composable
 * runs in an effect scope, which each test stops at its end so that its watchers don't live on.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { changesOfEdit } from '@/core/edits'
import { ApiError } from '@/core/http/errors'
import type { TierEmployee } from '@/core/model/pay/wages'
import type { OutboxItem } from '@/core/outbox/outbox'
import { useFactoryStore } from '@/core/stores/factory'
import { useFixedWages } from './useFixedWages'

it('bases a second quick change of a wage on the first, even if an older list arrives in between', async () => {
  const person = { id: 7, user_id: 7, name: '吴志强', monthly_salary: 9200 }
  const list = vi.spyOn(factoryApi, 'getFixedSalaryEmployees').mockImplementation(async () => [{ ...person }])
  // Never settles, so the first edit stays pending and the reload below may not drop its wage.
  const update = vi.spyOn(factoryApi, 'updateFixedSalaryEmployee').mockReturnValue(new Promise(() => {}))
  vi.spyOn(useFactoryStore(), 'factoryId', 'get').mockReturnValue(1)
  const scope = effectScope()
  const wages = scope.run(useFixedWages)!
  await vi.waitFor(() => expect(wages.people.data).toHaveLength(1))

  // Not awaited, as it would never return. The edit is recorded before the first `await` inside
  // `save`, so it is in place when the list is reloaded.
  void wages.save(person, 'monthly_salary', '8800')
  await wages.people.reload()
  expect(list).toHaveBeenCalledTimes(2)
  // The reloaded list still says 9200, so the 8800 expected below can only come from the first
  // edit.
  void wages.save(person, 'monthly_salary', '8900')
  expect(update.mock.lastCall?.[2]).toMatchObject({
    monthly_salary: 8900,
    expected_snapshot: { monthly_salary: 8800 },
  })
  scope.stop()
})

it('expects no former daily wage if the service leaves it out', async () => {
  const person: TierEmployee = { id: 7, name: '吴志强', salary_type: 'monthly', monthly_salary: 9200 }
  vi.spyOn(factoryApi, 'getFixedSalaryEmployees').mockResolvedValue([person])
  const update = vi.spyOn(factoryApi, 'updateFixedSalaryEmployee').mockResolvedValue(undefined)
  const scope = effectScope()
  await scope.run(useFixedWages)!.save(person, 'daily_salary', '300')
  // The person has no `daily_salary` at all, but the snapshot has to name it, as null.
  expect(update.mock.lastCall?.[2]).toMatchObject({
    expected_snapshot: { salary_type: 'monthly', monthly_salary: 9200, daily_salary: null },
  })
  scope.stop()
})

it('replaces a queued wage, even if the former one is typed again', async () => {
  const person: TierEmployee = { id: 7, name: '孙新', salary_type: 'daily', daily_salary: 180 }
  vi.spyOn(factoryApi, 'getFixedSalaryEmployees').mockResolvedValue([person])
  // Rejects like a write that didn't get through but has an item in the outbox, so `save` keeps
  // the new wage.
  const queued = new ApiError('', { isTransportError: true, outboxItem: { status: 'failed' } as OutboxItem })
  const update = vi.spyOn(factoryApi, 'updateFixedSalaryEmployee').mockRejectedValue(queued)
  const scope = effectScope()
  const wages = scope.run(useFixedWages)!
  await vi.waitFor(() => expect(wages.current).toHaveLength(1))
  await wages.save(wages.current[0]!, 'monthly_salary', '5000')
  expect(wages.current).toMatchObject([{ salary_type: 'monthly', monthly_salary: 5000 }])
  // 180 equals the wage in the loaded list, but `current` now says 5000 a month, so this counts as
  // a change. The edit has to name the zeros too, to override the queued monthly wage.
  await wages.save(wages.current[0]!, 'daily_salary', '180')
  expect(changesOfEdit(update.mock.lastCall?.[2])).toEqual({
    salary_type: 'daily',
    monthly_salary: 0,
    daily_salary: 180,
    hourly_rate: 0,
  })
  scope.stop()
})
