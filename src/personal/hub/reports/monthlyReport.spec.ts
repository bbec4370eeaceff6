/*
 * Checks the monthly report from the service's rows to the texts shown. Most cases merge rows into
 * items with `mergeSummaryRows` and pass those to the functions for labels, totals, quantities and
 * the copied statement. Others cover single days and records, which need no merging. Nothing is
 * mocked or shared except the constant `FLANGE`, which tests spread into variants.
 */
import { expect, it } from 'vitest'
import type { MonthlySummaryRow } from '@/core/model/independentReports'
import { clockText, dayRecordFacts, dayRecordKindLabel } from './dayDetail'
import {
  daysWithWork,
  headlineFigure,
  incomeTotal,
  isMonthPaidByTime,
  itemLabel,
  legendColour,
  kindsText,
  mergeSummaryRows,
  payTypeLabel,
  productQuantityText,
  readDailyReport,
} from './monthlyReport'
import { buildWageCardText } from './wageCard'

/**
 * Goes through the real merge, so missing figures become 0 and text amounts become numbers, as the
 * other functions expect.
 */
const itemsOf = (...rows: MonthlySummaryRow[]) => mergeSummaryRows({ data: { list: rows } })
const FLANGE = {
  product_name: '法兰',
  unit: '件',
  price: 2.5,
  total_quantity: 3,
  total_amount: '7.50',
  cnt: 1,
}

it('merges rows of a product with different prices, but not different units or kinds of pay', () => {
  const items = itemsOf(
    FLANGE,
    { record_type: 'overtime', total_amount: 200, cnt: 2 },
    { ...FLANGE, price: 3, total_amount: 0.1 },
    { record_type: 'penalty', total_amount: -50, cnt: 1 },
  )
  // 7.6 is the text '7.50' plus 0.1, rounded to three decimals.
  expect(items.map((item) => [itemLabel(item, false), item.total_amount, item.cnt])).toEqual([
    ['法兰', 7.6, 2],
    ['加班', 200, 2],
    ['罚款', -50, 1],
  ])
  // The merged rows cost 2.5 and 3, so no single price holds; two rows at 2.5 keep theirs.
  expect(items[0]!.price).toBeUndefined()
  expect(itemsOf(FLANGE, FLANGE)[0]!.price).toBe(2.5)
  // The unit is part of the merge key, so 件 and 箱 stay apart, yet `kindsText` counts distinct
  // names and finds one product.
  const units = itemsOf({ ...FLANGE, total_quantity: 100 }, { ...FLANGE, unit: '箱', total_quantity: 10 })
  expect(units.map(({ total_quantity }) => total_quantity)).toEqual([100, 10])
  expect(kindsText(units, false)).toBe('1 种产品')
  // 7.6 + 200; the penalty of -50 is left out. The count below does include it: 2 + 2 + 1 = 5.
  expect(incomeTotal(items)).toBe(207.6)
  expect(headlineFigure(items, true).text).toBe('5次')
})

it("derives the type of pay from the month's own rows", () => {
  // Has a product name but neither unit nor product id, so it counts as a kind of pay. Adding
  // `FLANGE`, which has a unit, turns the month into piecework.
  const days = { record_type: '日工', product_name: '日工', total_amount: 260, cnt: 1 }
  const months = [itemsOf(days), itemsOf(days, FLANGE), itemsOf({ ...days, record_type: 'hourly' })]
  expect(months.map(isMonthPaidByTime)).toEqual([true, false, true])
  expect(months.map(payTypeLabel)).toEqual(['日薪', '计件', '小时工'])
})

// 斤 isn't in the list of weight units; that row counts as weighed because its quantity equals its
// net weight. Without a net weight the plain quantity is used, and without either a dash.
it.each([
  [{ unit: '公斤', total_quantity: 12.5, total_net_weight: 12.5 }, '12.5kg'],
  [{ unit: '吨', total_quantity: 12.5, total_net_weight: 12.5 }, '12.5吨'],
  [{ unit: '斤', total_quantity: 12.5, total_net_weight: 12.5 }, '12.5斤'],
  [{ unit: '件', total_quantity: 3 }, '3件'],
  [{ unit: '件' }, '—'],
])("shows a product's quantity in its own unit: %j", (row, text) => {
  const [item] = itemsOf({ product_name: '铸件', ...row })
  expect(productQuantityText(item!)).toBe(text)
})

it('adds up only quantities of the same unit', () => {
  const wall = { product_name: '砌墙', unit: '面', total_quantity: 2 }
  expect(headlineFigure(itemsOf(wall, FLANGE), false).text).toBe('2面 + 3件')
  const cast = { product_name: '铸件', unit: 'kg', total_quantity: 12.5, total_net_weight: 12.5 }
  // Counted units come before weights, whatever the order of the rows.
  expect(headlineFigure(itemsOf(FLANGE, cast), false).text).toBe('3件 + 12.5kg')
  expect(headlineFigure(itemsOf(cast), false).text).toBe('12.5kg')
  const iron = { product_name: '废铁', unit: '斤', total_quantity: 100, total_net_weight: 100 }
  expect(headlineFigure(itemsOf(cast, iron), false).text).toBe('12.5kg + 100斤')
  // With no items the day totals step in: first the quantity, then the net weight, then a plain 0.
  expect(headlineFigure([], false, { net_weight: 0, total_quantity: 4 }).text).toBe('4件')
  expect(headlineFigure([], false, {})).toEqual({ label: '总产量', text: '0' })
  expect(headlineFigure([], true, { submission_count: 2 })).toEqual({ label: '总次数', text: '2次' })
})

it('gives a product the same colour every month', () => {
  // The colour comes from a hash of the name alone, so the month's other products can't shift it.
  // An empty name hashes to 0, the first colour.
  const colours = ['法兰盘钻孔', '轴套精车', ''].map((product_name) => legendColour({ product_name }, false))
  expect(colours).toEqual(['var(--success)', 'var(--chart-6)', 'var(--primary)'])
})

it('keeps only days with records or income', () => {
  const day = (work_date: string, submission_count: number, total_amount: number) => ({
    work_date,
    submission_count,
    total_amount,
  })
  // Either a record or a positive amount keeps a day: 01 has only income, 02 only a record. 04 has
  // no records and a negative amount, so it goes.
  const days = [day('01', 0, 30), day('02', 1, 0), day('03', 0, 0), day('04', 0, -20)]
  expect(daysWithWork(readDailyReport({ data: { days } })).map(({ work_date }) => work_date)).toEqual([
    '01',
    '02',
  ])
  expect(readDailyReport(null).days).toEqual([])
})

it('describes a record by its time, kind, quantity and price', () => {
  expect(['2026-03-05T07:30:00', '2026-03-05 18:05', ''].map(clockText)).toEqual(['07:30', '18:05', '—'])
  // There is no unit, so the weight falls back to kg, and no tare, which appears as 0 because the
  // gross weight is set.
  const weighed = {
    settlement_mode: 'piece_weight',
    pricing_mode: 'weight',
    net_weight: 10,
    gross_weight: 10,
    unit_price: 1.8,
  } as const
  expect(dayRecordFacts(weighed)).toEqual(['重量计件', '净重 10kg', '毛10 / 皮0', '¥1.80元/kg'])
  expect(
    dayRecordFacts({ settlement_mode: 'piece_quantity', quantity: 3, unit: '箱', unit_price: 2 }),
  ).toEqual(['数量计件', '数量 3箱', '¥2.00元/箱'])
  expect(dayRecordKindLabel({ record_type: 'auto_generated' })).toBe('系统生成')
  expect(dayRecordKindLabel({ record_type: 'normal', settlement_mode: 'hourly' })).toBe('小时工')
})

it('aligns the columns of the copied statement', () => {
  const summary = itemsOf(
    { ...FLANGE, total_amount: 1234.5 },
    { record_type: 'penalty', total_amount: -50 },
    { product_name: '不锈钢法兰盘打磨', total_amount: 1, cnt: 1 },
  )
  const card = { summary, isFixed: false, monthText: '2026年3月', username: '林小满' }
  // Names are padded to 8 characters and amounts to 14, with two spaces between. 法兰 is therefore
  // followed by 6 + 2 spaces, and the eight-character name only by the 2. The total is 1234.5 + 1,
  // without the penalty. The last empty string stands for the closing line break.
  expect(buildWageCardText(card).split('\n')).toEqual([
    '═'.repeat(27),
    'Kelvra · 2026年3月',
    '   工资结算单 - 林小满',
    '═'.repeat(27),
    '',
    '法兰        +¥1,234.50元     ×1次  3件',
    '罚款        ¥50.00元         只做记录',
    '不锈钢法兰盘打磨  +¥1.00元         ×1次',
    '─'.repeat(35),
    `本月合计${' '.repeat(16)}¥1,235.50元`,
    '═'.repeat(27),
    'Kelvra · 工人自己的记账本',
    '',
  ])
})
