/*
 * Checks through the API that the production chain looks at the material of a batch template when
 * the product has no recipe lines of its own. Setup runs before each test, with a set time, and
 * the test creates its own material, product and template.
 */
import { beforeEach, expect, it } from 'vitest'
import type { ProductionChainNode } from '../../../../src/core/model/work/productionChain'
import type { Fields } from '../../../database'
import { useTestFactory, dataOf } from '../../../testService'

const { boss } = useTestFactory(beforeEach, '2027-03-01 07:00')
const post = (path: string, fields: Fields) => dataOf(boss('POST', path, fields))

it('checks the materials of a product that a batch template produces', async () => {
  const { id: material_id } = await post('/factory/materials', { name: '钢管', unit: '米' })
  const { id: product_id } = await post('/factory/products', { name: '短管', unit: '根' })
  const items = [{ product_id, output_quantity: 4, unit: '根' }]
  await post('/bom/templates', { name: '锯管', bom_mode: 'split', material_id, material_quantity: 1, items })
  // Fetches the status anew each time. The materials node is there for every product, so the find
  // can't come up empty.
  const missing = async () => {
    const { nodes } = await dataOf(boss('GET', `/factory/production-chain/status?product_id=${product_id}`))
    return (nodes as ProductionChainNode[]).find(({ key }) => key === 'materials')!.missing
  }
  // No inventory counts as zero stock, which is a gap. Buying 6 then clears it.
  expect(await missing()).toEqual(['「钢管」没有库存'])
  await post('/factory/purchases', { material_id, product_name: '钢管', quantity: 6, unit_price: 9 })
  expect(await missing()).toEqual([])
})
