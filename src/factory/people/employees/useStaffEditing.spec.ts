/*
 * Submits the edit form with the staff service replaced by a stub, and checks the changes it would
 * receive.
 */
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { salaryRateApi } from '@/core/api/factory/pay'
import { staffApi } from '@/core/api/factory/people'
import { useStaffEditing } from './useStaffEditing'

it('gives a pieceworker a wage if the service leaves out empty wages', async () => {
  vi.spyOn(salaryRateApi, 'getBindings').mockResolvedValue([])
  const update = vi.spyOn(staffApi, 'updateStaffAndTier').mockResolvedValue(undefined)
  const scope = effectScope()
  const form = scope.run(() => useStaffEditing())!
  // The person has no wage fields, so `edit` fills them with null, which the snapshot below must
  // show.
  form.edit({ id: 7, name: '吴志强', salary_type: 'piece' })
  form.fields.daily_salary = '300'
  await form.submit()
  expect(update.mock.lastCall?.[1]).toMatchObject({
    daily_salary: 300,
    expected_snapshot: { salary_type: 'piece', daily_salary: null },
  })
  scope.stop()
})
