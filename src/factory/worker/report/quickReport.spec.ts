/*
 * Follows a report from the typed entry through its checks and the wage estimate to the request
 * body. One product is counted and the other weighed, because weighed output is entered in
 * kilograms but priced by the ton. Dates are compared with today, so the clock is fixed for each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PricePreview } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { faultIn } from '@/ui/forms/faults'
import { estimateOf, type ReportEntry, reportOf, wrongInReport } from './quickReport'

const hinge: FactoryProduct = { id: 1, name: '合页', unit: '个', unit_price: 0.426 }
const gravel: FactoryProduct = {
  id: 2,
  name: '碎石',
  unit: '吨',
  unit_price: 200,
  price_mode: 'per_weight',
}
/**
 * The factor turns kilograms into the unit of the price: 1500 kg × 0.001 = 1.5 tons, and at 200
 * per ton that earns 300.
 */
const byTheTon: PricePreview = {
  unit_price: 200,
  price_source: 'product',
  rate_unit: '吨',
  weight_factor: 0.001,
  preview_incomplete: false,
  preview_message: '',
}
const entry = (typed: Partial<ReportEntry>): ReportEntry => ({
  quantity: '',
  gross: '',
  tare: '',
  workTime: '2027-01-05T08:30',
  ...typed,
})

// The same day as the default `workTime`, so an entry counts as late only if a test gives it an
// earlier day.
beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00') }))
afterEach(() => void vi.useRealTimers())

it.each([
  [{}, '请先选择产品'],
  [{ product: hinge }, '请填写有效数量'],
  [{ product: hinge, quantity: '0' }, '请填写有效数量'],
  [{ product: hinge, quantity: '-1' }, '请填写有效数量'],
  [{ product: hinge, quantity: '20' }, undefined],
  [{ product: gravel, quantity: '20' }, '请填写毛重（千克）'],
  [{ product: gravel, gross: '10.3', tare: '0' }, undefined],
])('the entry %j has the fault: %s', (typed, wrong) =>
  expect(faultIn(wrongInReport(entry(typed)))?.text).toBe(wrong),
)

it('estimates the wage for counted and for weighed output', () => {
  expect(estimateOf(entry({ product: hinge, quantity: '20' }))).toMatchObject({ units: 20, yuan: 8.52 })
  const load = entry({ product: gravel, gross: '1510.3', tare: '10.3' })
  expect(estimateOf(load, byTheTon)).toEqual({ price: 200, units: 1.5, unit: '吨', yuan: 300 })
  // The product's own price is known here, but without a preview there is no factor, so the units
  // stay 0.
  expect(estimateOf(load)).toMatchObject({ units: 0 })
  // The worker got a new price while the page was open.
  const promoted = { ...byTheTon, unit_price: 0.5, rate_unit: '', weight_factor: 0 }
  expect(estimateOf(entry({ product: hinge, quantity: '20' }), promoted)).toMatchObject({
    price: 0.5,
    yuan: 10,
  })
  expect(estimateOf(entry({ product: { ...hinge, unit_price: 0 }, quantity: '20' }))).toBeUndefined()
})

it('reports weighed output in kilograms, and marks output for a past day', () => {
  const load = entry({ product: gravel, gross: '10.3', tare: '2.1' })
  // `quantity` stays in kilograms while `unit` is that of the product. The amount uses the
  // converted weight: 8.2 × 0.001 × 200 = 1.64. `toEqual` ignores keys that are undefined, so
  // `is_retroactive` needn't be listed.
  expect(reportOf(load, byTheTon, 'good')).toEqual({
    product_id: 2,
    product_name: '碎石',
    quantity: 8.2,
    unit: '吨',
    unit_price: 200,
    amount: 1.64,
    work_date: '2027-01-05',
    work_time: '2027-01-05T08:30',
    gross_weight: 10.3,
    tare_weight: 2.1,
    net_weight: 8.2,
    quality: 'good',
  })
  // Unlike the estimate, the body doesn't fall back to the product's price of 200.
  expect(reportOf(load)).toMatchObject({ unit_price: 0, amount: 0 })
  const evening = entry({ product: hinge, quantity: '5', workTime: '2027-01-04T23:58' })
  expect(reportOf(evening)).toMatchObject({ work_date: '2027-01-04', is_retroactive: true })
})
