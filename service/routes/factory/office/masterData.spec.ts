/*
 * Tests the import of products, customers and suppliers through the endpoints, from preview and
 * apply to rollback. Requests are sent as the boss, except for the output that a worker reports in
 * the price test. The tests use different names for their imported rows, so that the default
 * strategy of refusing existing names doesn't make them disturb each other. Several of them
 * compare the lists before and after, which shows that a refused or undone import leaves nothing
 * behind.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Fields } from '../../../database'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const boss = as('13800000002')
const path = '/factory/master-data/import'

const products = async () => (await boss('GET', '/factory/products')).data.list as Fields[]
/**
 * The prices rise by 0.01 per line, so the last line, with index 499, costs 0.5 + 4.99 = 5.49.
 * That value is expected after the import.
 */
const lines = Array.from({ length: 500 }, (_, index) => ({
  名称: `导入件${index}`,
  单位: '件',
  单价: 0.5 + index / 100,
}))
/**
 * Without further arguments, a test imports products and refuses names that exist already.
 */
const send = (step: string, rows: unknown[], duplicateStrategy = 'reject', type = 'product') =>
  boss('POST', `${path}/${step}`, { type, rows, duplicateStrategy })

it('imports all lines or none, and undoes an import completely', async () => {
  const before = await products()
  // A copy, because the unbroken lines are imported later in this test.
  const broken: unknown[] = [...lines]
  broken[7] = { 名称: '', 单位: '件' }
  broken[100] = { name: '导入件3' }
  broken[499] = { 名称: '坏价', 单价: -1 }
  const preview = (await send('preview', broken)).data
  expect(preview).toMatchObject({ counts: { create: 497, error: 3 }, canApply: false })
  expect(preview.errors.map(({ row, message }: Fields) => [row, message])).toEqual([
    [8, '缺少名称'],
    [101, '与第 4 行重复'],
    [500, '请填写有效单价'],
  ])
  // Three wrong lines out of 500 are enough to refuse the batch, and the 497 good ones must not be
  // stored either.
  expect((await send('apply', broken)).status).toBe(400)
  expect(await products()).toEqual(before)

  expect((await send('preview', lines)).data.canApply).toBe(true)
  const { batchId } = (await send('apply', lines)).data
  const after = await products()
  expect(after).toHaveLength(before.length + 500)
  expect(after.at(-1)).toMatchObject({ name: '导入件499', unit: '件', unit_price: 5.49 })
  expect((await boss('POST', `${path}/rollback`, { batchId })).status).toBe(200)
  expect(await products()).toEqual(before)
  expect((await boss('GET', `${path}/runs`)).data[0]).toMatchObject({ batchId, status: 'rolled_back' })
})

it('keeps an imported product that has been added to a recipe as a by-product', async () => {
  // This product is created by the import, so a rollback would have to remove it.
  const { batchId } = (await send('apply', [{ 名称: '导入边料', 单位: '件' }])).data
  const product_id = (await products()).find(({ name }) => name === '导入边料')!.id
  const [warehouse] = (await boss('GET', '/factory/warehouses')).data.list
  const byproduct = { product_id, quantity: 1, unit: '件', warehouse_id: warehouse.id }
  const made = await boss('POST', '/factory/product-wizard', {
    name: '冲片',
    unit: '件',
    output_items: [byproduct],
  })
  expect(made.status).toBe(200)
  // Removing the product would leave the recipe with a by-product that no longer exists, so the
  // rollback must be refused.
  expect((await boss('POST', `${path}/rollback`, { batchId })).message).toContain('已被使用')
})

it('restores the former values, unless the rows were changed after the import', async () => {
  const [first] = (await boss('GET', '/factory/customers')).data.list
  // With the strategy "update", the first line changes an existing customer and the second one
  // creates a new customer. The rollback thus has to restore one row and remove the other.
  const rows = [
    { 名称: first.name, 电话: '0757-1' },
    { 名称: '新客户甲', 联系人: '甲' },
  ]
  const customers = async () => (await boss('GET', '/factory/customers')).data.list as Fields[]
  const phone = async () => (await customers()).find(({ id }) => id === first.id)?.phone
  const { batchId } = (await send('apply', rows, 'update', 'customer')).data
  expect(await phone()).toBe('0757-1')
  const added = (await customers()).find(({ name }) => name === '新客户甲')!
  // A change to one row blocks the rollback of the whole batch, including the row that nobody
  // touched.
  await boss('PUT', `/factory/customers/${String(added.id)}`, { phone: '0757-2' })
  expect((await boss('POST', `${path}/rollback`, { batchId })).message).toContain('又被修改')
  // Emptying the phone brings the row back to its imported content. The rollback then works
  // although the row has been saved twice since, because the time of the last change isn't
  // compared.
  await boss('PUT', `/factory/customers/${String(added.id)}`, { phone: '' })
  expect((await boss('POST', `${path}/rollback`, { batchId })).status).toBe(200)
  expect(await phone()).toBe(first.phone)
})

it('keeps an imported price at which output has been paid', async () => {
  const product = (await boss('POST', '/factory/products', { name: '改价件', unit: '件', unit_price: 0.5 }))
    .data
  const reprice = async (price: number) =>
    (await send('apply', [{ 名称: '改价件', 单价: price }], 'update')).data.batchId as string
  const rollBack = async (batchId: string) => (await boss('POST', `${path}/rollback`, { batchId })).message
  const worker = as('13800000003')
  const report = async () =>
    (await worker('POST', '/factory/records', { product_id: product.id, quantity: 10 })).data
  // Output that the import left without a price is paid at the former one.
  const withoutPrice = await reprice(0)
  // The import set the price to 0, so the 10 pieces are worth nothing for now.
  expect((await report()).amount).toBe(0)
  expect(await rollBack(withoutPrice)).toBe('ok')
  // The rollback restores the price of 0.5 and pays the waiting output with it: 10 × 0.5 = 5.
  expect((await worker('GET', '/factory/records?pageSize=1')).data.list[0].amount).toBe(5)

  const batchId = await reprice(5)
  // This time output is paid at the imported price, 10 × 5 = 50, which the rollback must not
  // contradict.
  expect((await report()).amount).toBe(50)
  expect(await rollBack(batchId)).toContain('算过工资')
  // The refused rollback has left the imported price in place.
  expect((await boss('GET', `/factory/products/${product.id}`)).data.unit_price).toBe(5)
})

it('accepts full-width digits from other programs, and adds the category of an imported product', async () => {
  await send('apply', [{ 名称: '宽字件', 单价: '１，２００．５', 分类: '导入类' }])
  expect((await products()).find(({ name }) => name === '宽字件')).toMatchObject({ unit_price: 1200.5 })
  const categories: Fields[] = (await boss('GET', '/factory/product-categories')).data.list
  expect(categories.filter(({ name }) => name === '导入类')).toHaveLength(1)
  // Phone numbers are converted too, so that a search with ordinary digits finds them.
  await send('apply', [{ 名称: '宽字客户', 电话: '１３９００００１２３４' }], 'reject', 'customer')
  expect((await boss('GET', '/factory/customers?search=13900001234')).data.list).toHaveLength(1)
  // A name of 101 characters is refused as an error of its line, and the check goes on with the
  // next line.
  const tooLong = await send('preview', [{ 名称: '长'.repeat(101) }, { 名称: '短' }])
  expect(tooLong.data).toMatchObject({ counts: { create: 1, error: 1 } })
})

it('stores the contact and status of an imported supplier in the supplier’s own fields', async () => {
  // The column for the contact is the same as for customers, but suppliers keep it in
  // contact_person. The status isn't imported and has to be filled in by the check.
  await send('apply', [{ 名称: '新供货商', 联系人: '老谢' }], 'reject', 'supplier')
  const suppliers: Fields[] = (await boss('GET', '/factory/suppliers')).data.list
  expect(suppliers.find(({ name }) => name === '新供货商')).toMatchObject({
    contact_person: '老谢',
    status: 'active',
  })
})
