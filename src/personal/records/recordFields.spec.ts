/*
 * Checks how record fields are read and labelled, which actions a record type permits, and how
 * values are prepared for exports. Most cases are rows of a table, so a new rule usually needs
 * only a new row. The date tests depend on the time zone of the process, which one of them
 * changes.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { weekdayLabel } from '@/core/format/dates'
import { cellNumber2, cleanFileNamePart, exportUserLines, roundMoney2 } from './exportFields'
import type { IndependentRecordType } from '@/core/model/independent'
import * as fields from './recordFields'

/**
 * A plain copy of the module lets the table below pick a reader by its name.
 */
const readers = { ...fields } as Record<string, unknown>

describe('fields of a record', () => {
  // An amount of 0 counts as missing, so 5 times 2.5 gives 12.5, while -30 is kept. An empty
  // `unit_price` isn't null, so it ends the search and reads as 0, although the snapshot holds 3.
  it.each<[reader: keyof typeof fields, record: object, reads: unknown]>([
    ['recordAmount', { amount: 0, quantity: '5', unit_price: '2.5' }, 12.5],
    ['recordAmount', { amount: '-30.00', quantity: 5, unit_price: 2.5 }, -30],
    ['recordAmount', {}, 0],
    ['recordUnitPrice', { unit_price: null, unit_price_snapshot: '4.2', price: 9 }, 4.2],
    ['recordUnitPrice', { unit_price: '', unit_price_snapshot: 3, price: 9 }, 0],
    ['recordNetWeight', { net_weight: '12.5kg' }, 12.5],
    ['recordNetWeight', { net_weight: -1 }, 0],
    ['recordTareWeight', { tare_weight: -2 }, 0],
    ['recordHasWeights', { gross_weight: 0, tare_weight: 0 }, false],
    ['recordHasWeights', { gross_weight: 0.1 }, true],
    [
      'recordPlaceText',
      { place_name: '东城', place_kind: 'project', temporary_location: '码头' },
      '工地·东城',
    ],
    ['recordPlaceText', { place_name: '宏达', place_kind: 'factory' }, '工厂·宏达'],
    ['recordPlaceText', { temporary_location: '码头' }, '临时·码头'],
    ['recordPlaceText', {}, ''],
    ['recordPlaceName', {}, '未填归属'],
    ['recordWorkTimeText', { work_time: '2026-03-05 07:05:09' }, '2026-03-05 07:05:09'],
    ['recordWorkTimeText', { work_time: 'soon', work_date: '2026-03-05' }, '2026-03-05'],
    ['recordKindLabel', { record_type: 'normal', settlement_mode: 'daily' }, '日工'],
    ['recordKindLabel', { settlement_mode: 'piece_weight', pricing_mode: 'weight' }, '计重'],
    ['recordKindLabel', { record_type: 'auto_generated', settlement_mode: 'daily' }, '系统生成'],
    ['recordKindLabel', { record_type: 'gift' }, '其他'],
    ['recordKindLabel', {}, '计件'],
    ['recordTypeLabel', { record_type: 'normal', settlement_mode: 'hourly' }, '小时工'],
    ['recordSettlementLabel', { paid_on_workday: '1', settled_view: 'partial' }, '当天已结'],
    ['recordSettlementLabel', { paid_on_workday: 0, settled_view: 'partial' }, '部分结算'],
    ['recordSettlementLabel', { settled_view: 'lost' }, '未结清'],
  ])('%s of %j is %j', (reader, record, reads) => {
    expect((readers[reader] as (record: object) => unknown)(record)).toBe(reads)
  })

  // An unknown type such as 'gift' is shown as it is and may be edited and deleted;
  // `recordKindLabel` above calls it 其他 instead. An empty type counts as normal work.
  it.each([
    ['fixed_salary', '固定工资', { edit: false, remove: true }],
    ['auto_generated', '自动生成', { edit: false, remove: false }],
    ['leave', '请假', { edit: false, remove: false }],
    ['gift', 'gift', { edit: true, remove: true }],
    ['', '正常', { edit: true, remove: true }],
  ])('type "%s" is labelled %s; permitted actions: %j', (type, label, may) => {
    expect(fields.recordTypeLabel({ record_type: type as IndependentRecordType })).toBe(label)
    expect({ edit: fields.canEditRecordType(type), remove: fields.canDeleteRecordType(type) }).toEqual(may)
  })
})

describe('the day of a record', () => {
  const home = process.env.TZ
  afterEach(() => (process.env.TZ = home))

  // The second row expects local time to be at least half an hour ahead of UTC: at UTC+8, 23:30Z
  // is 07:30 on the next day. '2026-13-45x' starts like a date but isn't one, so its first ten
  // characters are returned.
  it.each([
    ['2026-03-05 08:30:00', '2026-03-05'],
    ['2026-03-04T23:30:00Z', '2026-03-05'],
    ['2026-13-45x', '2026-13-45'],
    ['第 5 天', '第 5 天'],
    ['', ''],
    [null, ''],
  ])('reads %s as %s', (text, day) => expect(fields.recordDateText(text)).toBe(day))

  it('keeps the day in a western time zone', () => {
    process.env.TZ = 'America/New_York'
    // An offset of 300 minutes is New York's winter time. This proves that the new zone is in
    // effect; otherwise the next checks could pass without testing anything.
    expect(new Date(2026, 2, 5).getTimezoneOffset()).toBe(300)
    // JavaScript parses a bare date as midnight UTC, which is 19:00 on 4 March in New York. The
    // day survives because `recordDateText` returns such text without parsing it.
    expect(fields.recordDateText('2026-03-05')).toBe('2026-03-05')
    expect(weekdayLabel('2026-03-01')).toBe('周日')
  })
})

// Text that is only partly a number leaves the cell empty, but blanks give 0, as `Number('  ')`
// does.
it.each([
  ['', ''],
  [null, ''],
  ['abc', ''],
  ['12kg', ''],
  ['  ', 0],
  [3.456, 3.46],
  ['12', 12],
])('shows %j in a cell as %j', (value, cell) => expect(cellNumber2(value)).toBe(cell))

it('names the owner of an export, and makes file names safe for every device', () => {
  expect(exportUserLines({ name: '', username: 'li', phone: '13800000000' })).toEqual([
    '记账人：li',
    '手机号：13800000000',
  ])
  expect(exportUserLines(null)).toEqual(['记账人：未设置姓名'])
  expect(cleanFileNamePart(' 李/小 :*龙"')).toBe('李小龙')
  // This character takes two UTF-16 units. The limit of 20 counts whole characters, so none is cut
  // in half.
  expect(cleanFileNamePart('𠮷'.repeat(25))).toBe('𠮷'.repeat(20))
  expect(roundMoney2('x')).toBe(0)
  // The floating-point sum is 0.30000000000000004 before rounding.
  expect(roundMoney2(0.1 + 0.2)).toBe(0.3)
})
