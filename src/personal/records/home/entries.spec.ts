/*
 * Pins down how typed form text becomes the fields of a request, for piecework and for daily,
 * hourly and monthly wages. Inputs are strings as the user types them, and amounts are sent in
 * fen. The pricing functions return either `fields` to send or `wrong`, which maps an input's name
 * to its message. Each case overrides a few inputs of an otherwise blank form.
 */
import { describe, expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { IndependentProduct } from '@/core/model/independent'
import { estimate, measuredFields, productText, wrongInPiece } from './pieceEntry'
import { blankQuickSalary, dayRateLine, priceDay, priceHours, priceMonth } from './quickSalaryEntry'

const flange: IndependentProduct = { id: 1, product_name: '法兰打磨', unit_price: '2.50', unit: '件' }
/**
 * Priced by weight, so its checks and results use gross and tare weight, while `flange` uses the
 * quantity.
 */
const casting: IndependentProduct = {
  id: 2,
  product_name: '铸件清砂',
  unit_price: 0.8,
  piece_rate_type: 'weight',
}
const typed = (fields: object) => ({ quantity: '', gross_weight: '', tare_weight: '', ...fields })

describe('piecework', () => {
  // Equal gross and tare weights are blamed on the tare, since nothing would be left to pay for. A
  // tare of '0' is valid, but an empty one is not.
  it.each([
    [undefined, {}, '请选择产品'],
    [flange, {}, '请输入有效数量'],
    [flange, { quantity: '0' }, '请输入有效数量'],
    [flange, { quantity: '-3' }, '请输入有效数量'],
    [flange, { quantity: '20' }, undefined],
    [casting, { tare_weight: '1' }, '请输入有效毛重'],
    [casting, { gross_weight: '10' }, '请输入有效皮重'],
    [casting, { gross_weight: '10', tare_weight: '10' }, '请输入有效皮重'],
    [casting, { gross_weight: '10', tare_weight: '0' }, undefined],
  ])('product %j with %j: %s', (product, fields, wrong) =>
    expect(faultIn(wrongInPiece(product, typed(fields)))?.text).toBe(wrong),
  )

  // For the casting, 12.3456 kg at 0.8 is 9.87648, shown as 9.88. A tare above the gross weight
  // gives 0.00, not a negative amount. One piece at 0.015 must round up to 0.02; plain
  // `toFixed(2)` would give 0.01, because the binary number lies just below 0.015.
  it('multiplies the quantity or net weight by the price', () => {
    expect(estimate(flange, typed({ quantity: '1000' }))).toBe('2,500.00')
    expect(estimate(casting, typed({ gross_weight: '12.3456', tare_weight: '0' }))).toBe('9.88')
    expect(estimate(casting, typed({ gross_weight: '1', tare_weight: '2' }))).toBe('0.00')
    expect(estimate(flange, typed({ quantity: 'x' }))).toBe('0.00')
    expect(estimate({ id: 3, unit_price: 0.015 }, typed({ quantity: '1' }))).toBe('0.02')
    expect(productText(flange)).toBe('法兰打磨 (¥2.50/件)')
  })

  // The weight typed for `flange` is left out, as that product is paid by quantity. Only the net
  // weight is rounded, to three decimals; the gross weight goes out as typed.
  it('sends a quantity or weights, depending on the product', () => {
    expect(measuredFields(flange, typed({ quantity: '20', gross_weight: '5' }))).toEqual({ quantity: 20 })
    expect(measuredFields(casting, typed({ gross_weight: '12.3456', tare_weight: '0' }))).toEqual({
      gross_weight: 12.3456,
      tare_weight: 0,
      net_weight: 12.346,
    })
  })
})

describe('daily wages', () => {
  const RATIO = '比例最多两位小数，范围 0.01~1.00'
  const priced = (fields: object, mode: 'direct' | 'rate') =>
    priceDay({ ...blankQuickSalary(), ...fields }, mode)

  // More than two decimals, a trailing point and values below 0.01 share one message. Above 1 has
  // its own, which points to a separate overtime entry.
  it.each([
    ['', '请输入出勤比例（0.01~1.00）'],
    ['0', RATIO],
    ['0.005', RATIO],
    ['0.555', RATIO],
    ['1.', RATIO],
    ['-1', RATIO],
    ['半', RATIO],
    ['1.2', '超过一天请另记一笔加班，比例范围 0.01~1.00'],
  ])('rejects the share of a day %j', (dayRatioInput, wrong) =>
    expect(priced({ dayRatioInput }, 'rate')).toEqual({ wrong: { dayRatioInput: wrong } }),
  )

  // 250 yuan is 25000 fen, and 0.33 of that is 8250. With the rate left empty, neither rate nor
  // amount is sent, but an unreadable rate is rejected rather than treated as empty.
  it('multiplies the rate by the share of a day; without a rate, the service uses the default', () => {
    expect(priced({ dayRatioInput: '0.33', dailyRateInput: '250' }, 'rate').fields).toEqual({
      input_mode: 'rate',
      day_work_ratio: 0.33,
      rate_cents: 25000,
      amount_cents: 8250,
    })
    expect(priced({ dayRatioInput: '.5' }, 'rate').fields).toEqual({
      input_mode: 'rate',
      day_work_ratio: 0.5,
    })
    expect(priced({ dayRatioInput: '1', dailyRateInput: '二百' }, 'rate')).toEqual({
      wrong: { dailyRateInput: '天工资格式不正确' },
    })
  })

  // The typed 150 is already the pay for the half day, so it stays 15000 fen; the half shows only
  // in the tenths and the ratio.
  it('marks half a day without halving the typed amount', () => {
    expect(priced({ dailyAmount: '150', halfDay: true }, 'direct').fields).toEqual({
      input_mode: 'direct',
      amount_cents: 15000,
      day_fraction_tenths: 5,
      day_work_ratio: 0.5,
    })
    expect(priced({ dailyAmount: '300' }, 'direct').fields).toMatchObject({ day_fraction_tenths: 10 })
    expect(priced({ dailyAmount: 'abc' }, 'direct')).toEqual({ wrong: { dailyAmount: '请输入本日应得工资' } })
  })
})

describe('hourly wages', () => {
  const priced = (fields: object, mode: 'direct' | 'rate') =>
    priceHours({ ...blankQuickSalary(), workHours: '7.5', ...fields }, mode)

  // A rate of 0 counts as not typed, so no `rate_cents` is sent.
  it.each(['', '0'])("uses the worker's own rate when the rate is %j", (quickRate) =>
    expect(priced({ quickRate }, 'rate').fields).toEqual({ input_mode: 'rate', work_hours: 7.5 }),
  )

  it('sends the typed rate or amount, and rejects invalid ones', () => {
    expect(priced({ quickRate: '22.5' }, 'rate').fields).toMatchObject({ rate_cents: 2250 })
    expect(priced({ quickDirectAmount: '220' }, 'direct').fields).toMatchObject({ amount_cents: 22000 })
    expect(priced({ quickRate: '25元' }, 'rate')).toEqual({ wrong: { quickRate: '时薪格式不正确' } })
    expect(priced({}, 'direct')).toEqual({ wrong: { quickDirectAmount: '请输入本次工资' } })
    expect(priced({ workHours: '0' }, 'rate')).toEqual({ wrong: { workHours: '请输入工作时长' } })
  })
})

it.each([
  ['', '', '按比例录入需填写出勤比例（0.01~1.00）', false],
  ['0.375', '300', '比例最多两位小数，范围 0.01~1.00', false],
  ['.5', '', '天工资留空，提交后按档案默认天工资折算', true],
  ['0.5', '二百', '天工资格式不正确', false],
  ['0.5', '301', '= 150.50 元', true],
])('shows for a share of %j and a daily rate of %j: %s', (dayRatioInput, dailyRateInput, text, isReady) =>
  expect(dayRateLine({ ...blankQuickSalary(), dayRatioInput, dailyRateInput })).toEqual({ text, isReady }),
)

// 26.7 days due are cut to 26, not rounded to 27. Empty leave days count as 0, but empty days due
// are an error.
it('sends monthly wages in whole days, and rejects unreadable leave days', () => {
  const priced = (fields: object) => priceMonth({ ...blankQuickSalary(), monthlySalary: '8000', ...fields })
  expect(priced({ daysDue: '26.7', leaveDays: '' }).fields).toEqual({
    monthly_salary_cents: 800_000,
    attendance_days: 26,
    leave_days: 0,
  })
  expect(priced({ daysDue: '26', leaveDays: '两天' })).toEqual({ wrong: { leaveDays: '请假天数格式不正确' } })
  expect(priced({ daysDue: '' })).toEqual({ wrong: { daysDue: '请输入应出勤天数' } })
})
