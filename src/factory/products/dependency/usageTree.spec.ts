/*
 * Checks how a recipe tree is flattened into rows, when stock counts as short, and how the
 * products that use a recipe are named. The helpers build complete inputs and nodes, so that a
 * case states only what differs.
 */
import { expect, it } from 'vitest'
import type { UsageInput, UsageNode } from '@/core/model/products/recipes'
import { referencesText, usageRows } from './usageTree'

const input = (name: string, more: Partial<UsageInput> = {}): UsageInput => ({
  material_id: 3,
  kind: 'material',
  name,
  sort_order: 0,
  per_output_quantity: 0.4,
  unit: '张',
  per_output_text: '',
  stock_quantity: 1,
  cycle: false,
  child: null,
  ...more,
})
const node = (depth: number, inputs: UsageInput[]): UsageNode => ({
  product_id: 1,
  name: '圆桌',
  depth,
  prices: [],
  inputs,
})

it('lists the materials of a part before the part, and keeps fractions', () => {
  const leg = input('桌腿', { kind: 'product', child: node(1, [input('木板')]) })
  // The second input has no name, so its material id 3 is shown instead. It is a product, but
  // can't be opened because it is marked as a cycle.
  const rows = usageRows(node(0, [leg, input('', { cycle: true, kind: 'product' })]))
  expect(rows.map(({ name, depth, use, isOpenable }) => [name, depth, use, isOpenable])).toEqual([
    ['木板', 1, '0.4 张', false],
    ['桌腿', 0, '0.4 张', true],
    ['料#3', 0, '0.4 张', false],
  ])
})

// A piece needs 0.4, so a stock of exactly 0.4 is enough. An unknown stock counts as short, like
// 0, but has its own text.
it.each([
  [null, '无库存', true],
  [0, '0', true],
  [0.4, '0.4', false],
])('shows a stock of %s as %s', (stock_quantity, stock, isShort) => {
  expect(usageRows(node(0, [input('木板', { stock_quantity })]))[0]).toMatchObject({ stock, isShort })
})

it('names the first five products that use a recipe', () => {
  // Product 1 has no name and is shown by its id. The last two of the seven are replaced by the
  // ellipsis.
  const products = Array.from({ length: 7 }, (_, id) => ({ id, name: id === 1 ? '' : `桌${id}` }))
  expect(referencesText({ count: 7, products })).toBe(
    '有 7 个产品在用它：桌0、产品#1、桌2、桌3、桌4…，改/删前请确认影响',
  )
  expect(referencesText({ count: 2 })).toBe('有 2 个产品在用它，改/删前请确认影响')
  expect(referencesText({ count: 0 })).toBe('暂无其他产品引用此配方')
})
