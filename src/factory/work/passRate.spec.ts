/*
 * Checks the texts and colours of pass rates together with the inspection counts and defect bars
 * that are shown next to them. All functions under test are pure, so the cases need no setup and
 * can run in any order.
 */
import { expect, it } from 'vitest'
import { checkTypeLabel, rateColour, rateText } from './passRate'
import { resultBody, wrongInCounts } from './quality/checkForms'
import { defectBars } from './quality-dashboard/defectBars'

it('shows a rate with one decimal, in the colour of its range', () => {
  expect([96.54, 0, null, undefined, 'x'].map(rateText)).toEqual(['96.5%', '0.0%', '—', '—', '—'])
  // Each limit belongs to the better range: 95 is still primary, and 80 is still a warning.
  expect([95, 94.9, 80, 79.9].map(rateColour)).toEqual([
    'var(--primary)',
    'var(--warning)',
    'var(--warning)',
    'var(--danger)',
  ])
  expect(['outgoing', 'patrol', ''].map(checkTypeLabel)).toEqual(['出货检验', 'patrol', '—'])
})

it('requires counts that are not negative and add up to the total', () => {
  const faultOf = (pass_qty: string, defect_qty: string) =>
    Object.values(wrongInCounts({ pass_qty, defect_qty }, 10)).find(Boolean)
  expect(faultOf('8', '2')).toBeUndefined()
  // Fractions are cut off before adding, so 8.7 and 2 make 10.
  expect(faultOf('8.7', '2')).toBeUndefined()
  const refusal = '合格数+不良数必须等于10'
  // Reading "-2" as a number would accept 12 and -2, and reading it as 0 would accept 10 and -2.
  expect([faultOf('8', '1'), faultOf('12', '-2'), faultOf('10', '-2')]).toEqual([refusal, refusal, refusal])
  expect(faultOf('10', '')).toBe('请输入不良数')
  expect(resultBody({ pass_qty: '8', defect_qty: '2.7' })).toEqual({
    pass_qty: 8,
    defect_qty: 2,
    result: 'fail',
  })
  expect(resultBody({ pass_qty: '10', defect_qty: '0' }).result).toBe('pass')
})

it('shows at most five defects, in percent of the first', () => {
  const bars = defectBars([10, 5, 0, 0, 0, 0, 0].map((count, place) => ({ defect_name: `${place}`, count })))
  expect(bars.map(({ percent }) => percent)).toEqual([100, 50, 0, 0, 0])
})
