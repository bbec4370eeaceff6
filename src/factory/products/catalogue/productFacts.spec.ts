/*
 * Checks the texts and ratings that are derived from a product: category name, price,
 * completeness, coverage and percentages. The cases state only the facts that matter to them, on
 * top of an id and a name.
 */
import { expect, it } from 'vitest'
import type { FactoryProduct } from '@/core/model/products/products'
import { completenessOf, coverageOf, displayCatName, percentText, priceOf, pricingOf } from './productFacts'

const product = (facts: Partial<FactoryProduct>): FactoryProduct => ({ id: 1, name: '圆桌', ...facts })

// Only the ASCII question mark counts as a lost character. "?？a" has one among three characters,
// fewer than the two that are required, so it is kept, while "??a" has two and is replaced.
it.each([
  ['??', '未命名分类'],
  ['?？a', '?？a'],
  ['??a', '未命名分类'],
  ['\ufffd', '未命名分类'],
  ['a?b', 'a?b'],
  [' 家具 ', '家具'],
  [' ', '未命名分类'],
])('shows the category %j as %s', (name, shown) => expect(displayCatName(name)).toBe(shown))

it.each<[Partial<FactoryProduct>, string, string]>([
  [
    { tier_price_min: 12, tier_price_max: 1015.5, tier_rate_unit_name: ' 千克 ' },
    '¥12.00~1,015.50/千克',
    '档位工价 ¥12.00~1,015.50/千克（按千克计价）（工资按档位算）',
  ],
  [{ tier_price_min: 2, tier_price_max: 2 }, '¥2.00', '档位工价 ¥2.00（工资按档位算）'],
  [{ tier_price_min: null, unit_price: 3.5 }, '¥3.50', '基准单价（未设档位价时用）'],
  [{}, '¥0.00', '基准单价（未设档位价时用）'],
])('shows a price with its explanation: %j', (facts, text, meaning) =>
  expect(priceOf(product(facts))).toEqual({ text, meaning }),
)

// Three priced tiers out of two would add 38 points to 25 + 25, which is capped at 75. One out of
// three adds 8, hence 58. A base price changes the pricing to 'all' but adds no points.
it.each<[Partial<FactoryProduct>, number, string | undefined]>([
  [{ total_tiers: 2, priced_tiers: 3 }, 75, 'all'],
  [{ total_tiers: 3, priced_tiers: 1 }, 58, 'some'],
  [{ total_tiers: 3, priced_tiers: 0 }, 50, 'none'],
  [{ total_tiers: 3, priced_tiers: 0, unit_price: 1.5 }, 50, 'all'],
  [{ total_tiers: 3, product_type: 'waste' }, 50, undefined],
  [{ total_tiers: 0, bom_item_count: 2 }, 50, undefined],
  [{ name: '' }, 0, undefined],
])('rates how completely a product is set up: %j', (facts, score, pricing) => {
  expect([completenessOf(product(facts)), pricingOf(product(facts))]).toEqual([score, pricing])
})

it('counts a product with a recipe as covered, and an empty catalogue as 0 percent', () => {
  // One product is covered by its recipe and one by a priced tier, so 2 of 3 gives 67.
  expect(coverageOf([product({ bom_item_count: 2 }), product({ priced_tiers: 1 }), product({})])).toBe(67)
  // Waste without a price is left out of the total, so 1 of 1 remains.
  expect(coverageOf([product({ unit_price: 1.5 }), product({ product_type: 'waste' })])).toBe(100)
  expect(coverageOf([])).toBe(0)
})

it.each([
  ['12.345', '12.35%'],
  [null, '0%'],
  ['x', '0%'],
])('shows the share %j as %s', (value, shown) => expect(percentText(value)).toBe(shown))
