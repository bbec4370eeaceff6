/*
 * Checks text and tone for a rise, a fall, no change and missing figures.
 */
import { expect, it } from 'vitest'
import { growthOf } from './yearGrowth'

it.each([
  [12.345, '较 2025 年同期 +12.3%', 'good'],
  [-4, '较 2025 年同期 -4.0%', 'bad'],
  [0, '较 2025 年同期 0.0%', undefined],
  [null, '暂无 2025 年同期数据', undefined],
])('describes a change of %s per cent as “%s”', (delta_pct, text, tone) => {
  // For 0 the result holds `tone: undefined`, which `toEqual` treats like no tone.
  expect(growthOf({ delta_pct }, 2026)).toEqual(tone ? { text, tone } : { text })
})
