/*
 * Checks which past sale supplies the price: same product and customer first, then same product
 * for anyone. The sales function is replaced by a small imitation that filters by partial names
 * and returns pages.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { factoryApi } from '@/core/api/factory'
import { lastSaleOf } from './lastSale'

/** Newest first, as the service returns them. */
const SALES = [
  { product_name: '螺丝', customer: '张三丰', unit_price: 9 },
  ...Array.from({ length: 45 }, () => ({ product_name: '螺丝刀', customer: '张三', unit_price: 15 })),
  { product_name: '螺丝', customer: '张三', unit_price: 2 },
  { product_name: '螺丝', customer: '张三', unit_price: 1 },
].map((sale, index) => ({ id: 100 - index, quantity: 1, total: 1, ...sale }))

afterEach(() => void vi.restoreAllMocks())

it.each([
  ['螺丝', '张三', 2],
  ['螺丝', '李四', 9],
  ['螺丝', '', 9],
  ['螺丝刀', '张三丰', 15],
  ['螺', '张三', undefined],
])('finds the last price of %s for customer "%s"', async (product, customer, price) => {
  // Like the service, it also returns names that only contain the text.
  const request = vi.spyOn(factoryApi, 'sales').mockImplementation(async (query = {}) => {
    const { search = '', customer = '', page = 1, pageSize = 20 } = query
    // For 螺丝 and 张三 this also matches 张三丰 and the 45 sales of 螺丝刀, so the right sale comes 47th,
    // beyond a default page of 20.
    const found = SALES.filter(
      (sale) => sale.product_name.includes(search) && sale.customer.includes(customer),
    )
    return { list: found.slice((page - 1) * pageSize, page * pageSize), total: found.length }
  })
  expect((await lastSaleOf({ product, customer }))?.unit_price).toBe(price)
  // One request for the customer and one for any customer must be enough.
  expect(request.mock.calls.length).toBeLessThanOrEqual(2)
})
