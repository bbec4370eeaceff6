/*
 * Mounts the trend card with a sales and a purchase series in an element outside the document,
 * then compares the text of its summary and table rows. `show` returns an empty list when the card
 * renders neither, which is how the second test recognises a card without a chart.
 */
import { expect, it } from 'vitest'
import { createApp, h } from 'vue'
import ReportTrendCard from './ReportTrendCard.vue'

type Row = { day?: string; sold: number; bought?: number }
function show(rows: Row[], unit?: string) {
  const page = document.createElement('div')
  const card = h(ReportTrendCard<Row>, {
    title: '每日趋势',
    rows,
    day: ({ day }) => day,
    series: [
      { label: '销售', of: ({ sold }) => sold },
      { label: '采购', of: ({ bought }) => bought },
    ],
    unit,
  })
  createApp({ render: () => card }).mount(page)
  return [...page.querySelectorAll('small, tbody tr')].map((each) => each.textContent)
}

it('sorts the days and shows the largest value', () => {
  // Out of order on purpose: the later day comes first, one day carries a time, and the row
  // without a day must not be counted.
  const rows = [
    { day: '2027-05-12', sold: 80 },
    { day: '2027-05-08T09:00', sold: 20, bought: 1200 },
    { sold: 9 },
  ]
  expect(show(rows)).toEqual(['共 2 天 · 峰值 ¥1,200.00元', '5/8¥20.00元¥1,200.00元', '5/12¥80.00元¥0.00元'])
  expect(show(rows, '千克')[0]).toBe('共 2 天 · 峰值 1,200千克')
})

it.each([
  [[{ day: '2027-05-12', sold: 80 }]],
  [['2027-05-12', '2027-05-13'].map((day) => ({ day, sold: 0 }))],
])('shows no chart for a single day or for days without values', (rows) => expect(show(rows)).toEqual([]))
