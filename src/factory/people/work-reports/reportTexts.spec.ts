/*
 * Checks which steps each state of a work report allows, and which report periods are offered.
 */
import { expect, it } from 'vitest'
import type { WorkReportStatus } from '@/core/model/people/workReports'
import { periodsOffered, stepsFrom } from './reportTexts'

it.each<[WorkReportStatus, string]>([
  ['submitted', 'handover assign escalate close'],
  ['assigned', 'handover escalate close'],
  ['handed_over', 'escalate close'],
  ['escalated', 'handover assign close'],
  ['closed', ''],
])('a report that is %s allows the steps: %s', (status, steps) => {
  // The steps are joined in the order of the keys of `WORK_REPORT_STEPS`, so reordering that table
  // breaks these expectations.
  expect(stepsFrom(status, () => true).join(' ')).toBe(steps)
  expect(stepsFrom(status, (step) => step === 'close')).toEqual(status === 'closed' ? [] : ['close'])
})

it('preselects the first enabled period, and offers only the day if all are disabled', () => {
  const period = (period_type: string, enabled: boolean) => ({ period_type, enabled })
  // The disabled day stays in `types`: being disabled only keeps a period from being preselected,
  // as long as another one is enabled.
  expect(periodsOffered([period('day', false), period('week', true)])).toEqual({
    usual: 'week',
    types: ['day', 'week'],
  })
  for (const none of [undefined, [], [period('week', false)]])
    expect(periodsOffered(none)).toEqual({ usual: 'day', types: ['day'] })
})
