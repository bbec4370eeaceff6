/*
 * Reports work on three products through the API and reads the setup check before and after one
 * gets a price. Each has the same unpaid report, so the results differ by product type and price
 * alone.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]

it('lists only products with unpaid work as unpriced, not waste or products with their own price', async () => {
  const add = async (fields: Fields) =>
    (await boss('POST', '/factory/products', { unit: '千克', ...fields })).data.id as number
  const [scrap, unpriced, priced] = [
    await add({ name: '铜屑', product_type: 'waste' }),
    await add({ name: '铜套' }),
    await add({ name: '铜环', unit_price: 1.5 }),
  ]
  for (const product_id of [scrap, unpriced, priced])
    expect((await worker('POST', '/factory/records', { product_id, quantity: 2 })).message).toBe('ok')
  const missing = async () =>
    (await boss('GET', '/factory/setup-health')).data.checks.products_without_price as Fields[]
  expect((await missing()).map(({ name }) => name)).toEqual(['铜套'])
  // The product's own price is tested first, so 0.8 takes it off the list although its report was
  // made earlier.
  await boss('PUT', `/factory/products/${unpriced}`, { unit_price: 0.8 })
  expect(await missing()).toEqual([])
})
