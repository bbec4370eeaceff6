/*
 * Checks which parts of a text are wrapped in `.whole` elements, and that the wrapping neither
 * loses nor changes a character.
 */
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import WholeFigures from './WholeFigures.vue'

// A "~" separates two dates into two figures, but a price range such as "¥0.288~0.40元" stays one.
// A date also keeps the time after it, while words such as "报工" stay outside.
it.each([
  ['全职 · 2026-05-06 ~ 2027-03-29', ['2026-05-06', '2027-03-29']],
  ['财务 · ¥7,200.00元/月 · 欠 -¥12.50元', ['¥7,200.00元/月', '-¥12.50元']],
  ['应付逾期 66256.79 元', ['66256.79 元']],
  ['编号:CC-02 | 1,203.5 千克 · 12个', ['CC-02', '1,203.5 千克', '12个']],
  ['参考价 ¥5.20/千克 · ¥0.288~0.40元', ['¥5.20/千克', '¥0.288~0.40元']],
  ['QC20270102-0056 | 13800000002 上班: 07:52', ['QC20270102-0056', '13800000002', '07:52']],
  ['94个 · 2026-12-19 17:14:00', ['94个', '2026-12-19 17:14:00']],
  ['2027年1月 · 12月31日 周四 08:05 报工', ['2027年1月', '12月31日 周四 08:05']],
])('keeps the figures of “%s” on one line each', (text, whole) => {
  const place = document.createElement('p')
  createApp(WholeFigures, { text }).mount(place)
  expect(place.textContent).toBe(text)
  expect([...place.querySelectorAll('.whole')].map((figure) => figure.textContent)).toEqual(whole)
})
