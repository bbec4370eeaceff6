/*
 * Runs the recipe and price checks, the request builder and the balance text on plain form
 * objects; no component is mounted and no request is sent. Each form starts from `newProduct()`
 * with a few fields replaced. Messages are read through `faultIn`, so a case compares one text, or
 * undefined when nothing is wrong.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { SalaryTier } from '@/core/model/pay/wages'
import { balanceText } from './useRecipeBalance'
import {
  balanceOf,
  newInput,
  newLoss,
  newOutput,
  newProduct,
  type WizardForm,
  wizardRequest,
  wrongInPrices,
  wrongInRecipe,
} from './wizardForm'

const tiers: SalaryTier[] = [1, 2, 3].map((id) => ({ id, tier_name: `${id}档` }))
const form = (typed: Partial<WizardForm> = {}): WizardForm => ({ ...newProduct(), name: '圆桌', ...typed })
/**
 * A complete row, so that each case can spoil a single field.
 */
const steel = { ...newInput(), material_id: 7, quantity: '2', unit: 'kg' }
/**
 * Has no unit: the recipe check accepts that, the request sends null, and the balance leaves the
 * row out.
 */
const offcut = { ...newOutput(), product_id: 9, quantity: '0.5', warehouse_id: 4 }
const price = (unit_price: string, rate_unit = '') => ({ unit_price, rate_unit })

// Numbers in the messages are places in the form, so the blank first loss still counts and the
// faulty one is number 2. A unit of spaces counts as blank.
it.each<[Partial<WizardForm>, string | undefined]>([
  [{ flatBomItems: [steel, { ...steel, unit: ' ' }] }, '请完善平产品第2条用料的物料、数量和单位'],
  [{ flatBomItems: [{ ...steel, quantity: '2o' }] }, '请完善平产品第1条用料的物料、数量和单位'],
  [{ flatOutputs: [{ ...offcut, warehouse_id: null }] }, '请完善平产品第1条副产出的产品、数量和入库仓库'],
  [{ flatLosses: [newLoss(), { ...newLoss(), quantity: '1' }] }, '请完善第2条损耗的名称、数量和单位'],
  [{ flatBomItems: [steel], flatOutputs: [offcut], flatLosses: [newLoss()] }, undefined],
])('requires complete recipe rows: %j', (typed, wrong) =>
  expect(faultIn(wrongInRecipe(form(typed)))?.text).toBe(wrong),
)

it.each<[Partial<WizardForm>, string | undefined]>([
  [{ defective_settle_pct: '100.5' }, '次品结算比例须为 0～100 的数字'],
  [{ scrap_settle_pct: '-1' }, '废品结算比例须为 0～100 的数字'],
  [{ prices: { 2: price('2,5') } }, '「2档」的计件单价须为数字'],
  [{ defective_settle_pct: '', scrap_settle_pct: '100', prices: { 1: price('2.5') } }, undefined],
])('rejects invalid prices and shares: %j', (typed, wrong) =>
  expect(faultIn(wrongInPrices(form(typed), tiers))?.text).toBe(wrong),
)

// A picked price unit takes precedence over the product's: "kg" with "jin" gives 3, not 1. A unit
// without an id gives null, but the price is still sent.
it.each<[unit: string, picked: string, id: number | null]>([
  ['kg', '', 1],
  ['kg', 'jin', 3],
  ['吨', '', 2],
  ['套', '', null],
  ['套', 'count', 8],
  ['平方', '', null],
])('for a product in %s with the price unit "%s", sends the unit id %s', (unit, picked, id) => {
  const { pricing } = wizardRequest(form({ unit, prices: { 1: price('2.5', picked) } }), tiers)
  expect(pricing).toEqual([{ _stepIndex: -1, tier_id: 1, unit_price: 2.5, rate_unit_id: id }])
})

it('sends the filled fields, and leaves out empty ones', () => {
  // The blank share becomes undefined, the blank loss row is dropped, and the price of "0" is left
  // out like the empty one, because only prices above zero are sent.
  const sent = wizardRequest(
    form({
      defective_settle_pct: '12.345',
      scrap_settle_pct: ' ',
      flatBomItems: [steel],
      flatOutputs: [offcut],
      flatLosses: [newLoss(), { name: ' 蒸发 ', quantity: '0.1', unit: 'kg' }],
      prices: { 1: price('2.5'), 2: price(''), 3: price('0') },
    }),
    tiers,
  )
  // The JSON round trip removes undefined fields, here `scrap_settle_pct` and
  // `default_warehouse_id`, and would turn NaN into null.
  expect(JSON.parse(JSON.stringify(sent))).toEqual({
    name: '圆桌',
    category: '',
    specification: '',
    unit: '个',
    unit_id: 8,
    unit_price: 0,
    product_type: 'finished',
    price_mode: 'per_piece',
    wage_mode: 'individual',
    defective_settle_pct: 12.345,
    output_product_id: null,
    input_type: 'raw',
    output_quantity: 1,
    output_unit: '个',
    bom_items: [
      {
        material_id: 7,
        material_type: 'material',
        quantity: 2,
        unit: 'kg',
        unit_id: null,
        warehouse_id: null,
      },
    ],
    output_items: [{ product_id: 9, quantity: 0.5, unit: null, warehouse_id: 4, payable: false }],
    loss_items: [{ name: '蒸发', quantity: 0.1, unit: 'kg' }],
    processes: [],
    pricing: [{ _stepIndex: -1, tier_id: 1, unit_price: 2.5, rate_unit_id: 8 }],
  })
})

it('compares rows that have a quantity and a unit, and describes the result', () => {
  // The product itself is the first output, with the number 1; typed quantities stay strings. The
  // zero row and the offcut without a unit drop out.
  const parts = balanceOf(form({ flatBomItems: [steel, { ...steel, quantity: '0' }], flatOutputs: [offcut] }))
  expect(parts).toEqual({ inputs: [{ quantity: '2', unit: 'kg' }], outputs: [{ quantity: 1, unit: '个' }] })
  const found = { comparable: true, conserves: false, inputTotal: 2, outputTotal: 2.5, unit: 'kg' }
  // The difference is inputs minus outputs, 2 - 2.5 = -0.5, and the text shows it without its
  // sign. The sign alone selects the wording; the totals aren't compared.
  expect(balanceText({ ...found, difference: -0.5 })).toMatch(/产出多了 0.5 kg$/)
  expect(balanceText({ ...found, difference: 0.5 })).toMatch(/少了 0.5 kg$/)
})
