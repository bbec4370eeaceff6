/*
 * Tests trade through HTTP-style requests: sales, purchases, returns, payments, partners and the
 * CSV export. Most tests call tryTrade for a new service and a logged-in boss, send requests, then
 * compare stock, report values or account sums with figures worked out by hand. Expected amounts
 * are either yuan, as in request and response fields, or integer fen, as in the account sums.
 * Tests that create their own service must close it at the end, while the group for withdrawn
 * payments gets its factory from useTestFactory.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import { type Fields, openDatabase } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { useTestFactory, dataOf, createTestService } from '../../../testService'
import { accountSums } from '../base/money'
import { factoryBook } from '../books/factoryBook'

const CREDIT = { payment_mode: 'credit', payment_days: 30 }

/**
 * The get and post helpers return only the data of a response and don't check its status. Where a
 * refusal is expected, call boss directly, which also gives status and message.
 */
async function tryTrade() {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const get = async (path: string) => (await boss('GET', path)).data
  const post = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data
  /** The total of all warehouses. */
  async function stockOf(name: string): Promise<number> {
    const rows = (await get('/factory/inventory')).list as Fields[]
    return sum(rows, ({ item_name, quantity }) => (item_name === name ? Number(quantity) : 0))
  }
  /** Today's changes to cash, receivables and payables. */
  function money() {
    // Reads the sums from a copy of the database, opened separately and closed again, so that the
    // running service isn't disturbed. The phone number must be the one used for the login above,
    // since it selects the factory.
    const db = openDatabase(service.copy())
    const factoryId = db.first('account', { phone: '13800000002' })!.factory_id!
    const sums = accountSums(factoryBook({ db, factoryId }, today(), today()))
    db.close()
    // The order matters to callers, which compare by position. Payables count as negative: a new
    // debt to a supplier lowers the third number.
    return [sums.cash, sums.receivable, sums.payable]
  }
  return { boss, get, post, stockOf, money, close: service.close }
}

// Runs the same steps for a credit sale and a cash sale. The price of 0.335 makes totals end in
// half a fen, so a return that was rounded on its own could leave a difference behind.
it('restores stock and money when a sale is reversed after partial returns', async () => {
  const { boss, get, post, stockOf, money, close } = await tryTrade()
  const name = '加厚角码 30×30'
  const before = [await stockOf(name), money()]
  for (const terms of [CREDIT, { payment_mode: 'cash' }]) {
    const { id } = await post('/factory/sales', {
      product_name: name,
      quantity: 7,
      unit: '个',
      unit_price: 0.335,
      ...terms,
    })
    await post(`/factory/sales/${id}/return`, { return_qty: 2 })
    await post(`/factory/sales/${id}/return`, { return_qty: 2 })
    const row = ((await get('/factory/sales')).list as Fields[]).find((sale) => sale.id === id)!
    // The sale is listed net of returns: 7 × 0.335 is 2.35 after rounding, the 4 returned pieces
    // are worth 1.34, and 1.01 remains for 3 pieces.
    expect([row.quantity, row.total, row.returned_quantity]).toEqual([3, 1.01, 4])
    // Only 3 pieces are left to return, so 3.1 is refused.
    expect((await boss('POST', `/factory/sales/${id}/return`, { return_qty: 3.1 })).status).toBe(400)

    // The snapshot holds what the client last saw. It still says 7 although 3 are left, so the
    // deletion is refused with 409, and the answer contains both states for comparison.
    const late = await boss('DELETE', `/factory/sales/${id}`, { expected_snapshot: { quantity: 7 } })
    expect([late.status, late.data.server.quantity, late.data.client.quantity]).toEqual([409, 3, 7])
    const seen = { quantity: row.quantity, total: row.total, status: 'active' }
    expect((await boss('DELETE', `/factory/sales/${id}`, { expected_snapshot: seen })).status).toBe(200)
    // Checked inside the loop, so the cash sale also starts from the original stock and money.
    expect([await stockOf(name), money()]).toEqual(before)
  }
  close()
})

// The sale names its product only by text, while a deleted product and a current one share that
// name. It must pick the current one, which has the stock.
it('sells the item in stock if several have the same name, and returns it to an open warehouse', async () => {
  const { boss, get, post, close } = await tryTrade()
  const product = { name: '门扣', unit: '个', unit_price: 1 }
  const { id: former } = await post('/factory/products', product)
  await boss('DELETE', `/factory/products/${former}`)
  const { id: material_id } = await post('/factory/products', product)
  const { id: warehouse_id } = await post('/factory/warehouses', { name: '临时仓', type: 'finished' })
  await post('/factory/inventory/adjust', { warehouse_id, material_id, quantity: 3 })
  // Sells all 3 pieces, which empties the temporary warehouse before it is deleted below.
  const sale = await post('/factory/sales', { product_name: '门扣', quantity: 3, unit: '个', unit_price: 2 })
  expect(sale).toMatchObject({ material_id, warehouse_id })
  expect((await boss('DELETE', `/factory/warehouses/${warehouse_id}`)).status).toBe(200)
  expect((await boss('DELETE', `/factory/sales/${sale.id}`)).status).toBe(200)
  const open = ((await get('/factory/warehouses')).list as Fields[]).map(({ id }) => id)
  // The reversal can't put the goods back into the deleted warehouse. The 3 pieces must appear in
  // a single row that belongs to a warehouse still listed.
  const [held, ...others] = (await get('/factory/inventory?keyword=门扣')).list
  expect([held.quantity, open.includes(held.warehouse_id), others]).toEqual([3, true, []])
  close()
})

// The second purchase costs 4 instead of 0.004 per piece, which adds 40,000 yuan to a stock worth
// 40. Using 5,000 pieces before the reversal mixes both prices, so taking the purchase amount off
// the current value wouldn't be enough.
it('restores the stock value when a purchase with a mistyped price is reversed, even if some was used', async () => {
  const { boss, get, post, close } = await tryTrade()
  const { id: material_id } = await post('/factory/materials', { name: '垫圈', unit: '个' })
  const buy = (unit_price: number) =>
    post('/factory/purchases', {
      product_name: '垫圈',
      material_id,
      quantity: 10_000,
      unit: '个',
      unit_price,
    })
  const worth = async () => {
    const { list } = await get('/reports-v2/inventory/materials')
    return list.find(({ id }: Fields) => id === material_id)?.value
  }
  const { warehouse_id } = await buy(0.004)
  expect(await worth()).toBe(40)
  const { id } = await buy(4)
  await post('/factory/inventory/adjust', { warehouse_id, material_id, quantity: -5000 })
  expect((await boss('DELETE', `/factory/purchases/${id}`)).status).toBe(200)
  // 20,000 bought, 5,000 used and 10,000 reversed leave 5,000 pieces, worth 20 yuan at the correct
  // price of 0.004.
  expect(await worth()).toBe(20)
  close()
})

it('dates a delayed sale by the day on which it was entered', async () => {
  const { boss, close } = await tryTrade()
  const sale = { product_name: '旧货架', quantity: 1, unit_price: 80, ...CREDIT }
  // The header carries the time of entry in milliseconds, here 24 hours ago, as if the request had
  // been sent a day late.
  const headers = { entered_at: String(Date.now() - 86_400_000) }
  const { sale_date, due_date } = (await boss('POST', '/factory/sales', sale, headers)).data
  // The 30 days of credit count from yesterday, so payment is due in 29 days from today.
  expect([sale_date, due_date]).toEqual([addDays(today(), -1), addDays(today(), 29)])
  close()
})

it('changes cash and debts to the fen with each purchase, sale, return and payment', async () => {
  const { get, post, money, close } = await tryTrade()
  let before = money()
  /** Changes to cash, receivables and payables since the last call. */
  const moved = () => {
    const now = money()
    // Takes the difference for each account by position and counts a sum that is absent as 0. The
    // new state then becomes the base for the next call, so each step needs its own call to moved.
    const by = now.map((fen, account) => (fen ?? 0) - (before[account] ?? 0))
    before = now
    return by
  }
  const bought = await post('/factory/purchases', {
    product_name: '机油',
    quantity: 3,
    unit_price: 33.335,
    ...CREDIT,
  })
  // 3 × 33.335 is 100.005, rounded to 100.01 yuan. Paying 100 below leaves 1 fen owed.
  expect(moved()).toEqual([0, 0, -10001])
  await post(`/factory/purchase-payables/${bought.id}/pay`, { amount: 100 })
  expect(moved()).toEqual([-10000, 0, 10000])

  const sold = await post('/factory/sales', {
    product_name: '旧货架',
    quantity: 7,
    unit_price: 0.335,
    ...CREDIT,
  })
  expect(moved()).toEqual([0, 235, 0])
  for (const _ of [1, 2]) {
    await post(`/factory/sales/${sold.id}/return`, { return_qty: 2 })
    // Each refund is the difference between two rounded values: 2.35 - 1.68 for the first return
    // and 1.68 - 1.01 for the second, 67 fen both times.
    expect(moved()).toEqual([0, -67, 0])
  }
  // The two receipts add up to 1.01, exactly what is still owed after the returns.
  for (const amount of [0.5, 0.51]) {
    await post(`/factory/sales-receivables/${sold.id}/receive`, { amount })
    expect(moved()).toEqual([amount * 100, -amount * 100, 0])
  }
  // Money that was already paid is refunded.
  await post(`/factory/sales/${sold.id}/return`, { return_qty: 3 })
  // Nothing is owed any more, so the whole 1.01 leaves the cash and the receivable doesn't move.
  expect(moved()).toEqual([-101, 0, 0])
  const { list } = await get(`/factory/sales-receivables/${sold.id}/receipts`)
  // The refund is listed after the receipts as a negative amount, and the three add up to 0. The
  // first two returns don't appear, because they only reduced the debt and paid nothing back.
  expect((list as Fields[]).map(({ amount }) => amount)).toEqual([0.5, 0.51, -1.01])

  // A customer who has paid a part is refunded only what exceeds the remaining debt.
  const table = await post('/factory/sales', { product_name: '旧桌', quantity: 4, unit_price: 80, ...CREDIT })
  await post(`/factory/sales-receivables/${table.id}/receive`, { amount: 120 })
  // Of 320 yuan, 120 are paid and 200 are owed. The return is worth 240: 200 cancel the debt and
  // 40 are paid out, which leaves one table for 80, fully paid.
  expect(await post(`/factory/sales/${table.id}/return`, { return_qty: 3 })).toEqual({
    refund_amount: 240,
    message: '已退货，¥200抵欠款，实退¥40',
  })
  close()
})

it('lists unpaid sales no matter how many paid ones there are', async () => {
  const { get, post, close } = await tryTrade()
  const sale = { product_name: '旧货架', quantity: 1, unit_price: 80 }
  const { id } = await post('/factory/sales', { ...sale, ...CREDIT })
  // These cash sales are newer than the unpaid one and would fill a page of 50 in the usual order,
  // newest first. The open parameter used below leaves them out.
  for (const _ of Array(50)) await post('/factory/sales', { ...sale, payment_mode: 'cash' })
  const { unpaid_amount } = await get('/factory/sales-receivables/statistics')
  const { list } = await get('/factory/sales-receivables?open=1&pageSize=50')
  // The listed debts must add up to the unpaid amount in the statistics, so a missing or surplus
  // row shows up here. Adding in fen avoids floating-point differences.
  expect(sum(list as Fields[], (row) => fenOf(row.unpaid_amount))).toBe(fenOf(unpaid_amount))
  expect((list as Fields[]).some((row) => row.id === id)).toBe(true)
  close()
})

it('refuses to delete a customer until he has paid', async () => {
  const { boss, get, post, close } = await tryTrade()
  const customer = await post('/factory/customers', { name: '新客户' })
  const { id } = await post('/factory/sales', {
    product_name: '旧货架',
    quantity: 1,
    unit_price: 80,
    customer_id: customer.id,
    ...CREDIT,
  })
  const remove = async () => (await boss('DELETE', `/factory/customers/${customer.id}`)).status
  expect(await remove()).toBe(400)
  // One fen more than the debt is refused, and nothing is stored, so the exact 80 can still be
  // paid next.
  expect((await boss('POST', `/factory/sales-receivables/${id}/receive`, { amount: 80.01 })).status).toBe(400)
  await post(`/factory/sales-receivables/${id}/receive`, { amount: 80 })
  const { receivable, sources } = await get(`/factory/sales-receivables/${id}/sources`)
  expect([receivable.status, receivable.received_amount_cents]).toEqual(['paid', 8000])
  // One source is the sale and the other its receipt. Both are positive; only returns get a
  // negative amount here.
  expect((sources as Fields[]).map(({ amount_cents }) => amount_cents)).toEqual([8000, 8000])
  expect(await remove()).toBe(200)
  close()
})

it.each(['客户', '供应商'])('refuses a second %s with the same name', async (label) => {
  const { boss, post, close } = await tryTrade()
  const path = label === '客户' ? '/factory/customers' : '/factory/suppliers'
  const { id } = await post(path, { name: '王老板' })
  const other = await post(path, { name: '李老板' })
  const duplicate = { status: 400, message: `${label}「王老板」已存在` }
  // The spaces around the name must not make it count as a different one.
  expect(await boss('POST', path, { name: ' 王老板 ' })).toMatchObject(duplicate)
  expect(await boss('PUT', `${path}/${other.id}`, { name: '王老板' })).toMatchObject(duplicate)
  // A partner may keep its own name when other fields change, so the check must not compare it
  // with itself.
  expect((await boss('PUT', `${path}/${id}`, { name: '王老板', phone: '13911112222' })).status).toBe(200)
  close()
})

describe('a mistyped payment for a sale or purchase', () => {
  const { boss } = useTestFactory(beforeEach, '2027-03-01 07:00')

  it('can be withdrawn, with formal accounts and without', async () => {
    const get = (path: string) => dataOf(boss('GET', path))
    const wares = { product_name: '旧货架', quantity: 1, unit_price: 80, ...CREDIT }
    const sold = await dataOf(boss('POST', '/factory/sales', { ...wares, customer_name: '王老板' }))
    const bought = await dataOf(boss('POST', '/factory/purchases', { ...wares, supplier_name: '李老板' }))
    const reversed = async () => (await get('/factory/finance/vouchers?status=reversed')).length as number
    // Starts without accounts, because the init request lasts for the rest of the test. The same
    // sale and purchase serve both rounds, which works only because each withdrawal makes the debt
    // open again.
    for (const hasAccounts of [false, true]) {
      if (hasAccounts) await dataOf(boss('POST', '/factory/finance/accounts/init', {}))
      for (const [debts, { id }, pay, paid] of [
        ['/factory/sales-receivables', sold, 'receive', 'receipts'],
        ['/factory/purchase-payables', bought, 'pay', 'payments'],
      ]) {
        const unpaid = async () => (await get(`${debts}/statistics`)).unpaid_amount as number
        const payment = await dataOf(boss('POST', `${debts}/${id}/${pay}`, { amount: 80, remark: '先付清' }))
        // The list must hold exactly one payment, so in the second round this also shows that the
        // one withdrawn in the first is gone.
        expect((await get(`${debts}/${id}/${paid}`)).list).toMatchObject([{ remark: '先付清' }])
        expect(await unpaid()).toBe(0)
        const takeBack = () => boss('DELETE', `${debts}/${id}/${paid}/${payment.id}`)
        // The requests run one after the other: the first withdraws the payment, the second no
        // longer finds it.
        expect([(await takeBack()).message, (await takeBack()).status]).toEqual(['ok', 404])
        expect(await unpaid()).toBe(80)
      }
      // Withdrawing a payment leaves reversed vouchers only if the accounts were set up before it.
      expect((await reversed()) > 0).toBe(hasAccounts)
    }
  })
})

// The name is corrected after a sale and a receipt exist, and another sale follows that refers to
// the customer only by id. Both debts must show the new name.
it('updates a corrected name in all debts, and refuses payments dated in the future', async () => {
  const { boss, get, post, close } = await tryTrade()
  const customer = await post('/factory/customers', { name: '王老版' })
  const sale = { product_name: '旧货架', quantity: 1, unit_price: 80, customer_id: customer.id, ...CREDIT }
  const { id } = await post('/factory/sales', sale)
  await post(`/factory/sales-receivables/${id}/receive`, { amount: 30 })
  await boss('PUT', `/factory/customers/${customer.id}`, { name: '王老板' })
  await post('/factory/sales', sale)
  const { list } = await get('/account-periods/ledger?type=receivable')
  const names = (list as Fields[]).map(({ counterparty }) => counterparty)
  // The filter matches the characters that both spellings share, so a debt still under the old
  // name would appear and fail the comparison.
  expect(names.filter((name) => String(name).startsWith('王老'))).toEqual(['王老板', '王老板'])
  const receive = (receipt_date: string) =>
    boss('POST', `/factory/sales-receivables/${id}/receive`, { amount: 10, receipt_date })
  // 50 yuan are still owed, so the amount of 10 is valid and only the date can cause the refusal.
  expect((await receive(addDays(today(), 1))).message).toBe('日期不能晚于今天')
  expect((await receive(today())).status).toBe(200)
  close()
})

// Logs in by itself and keeps the token, because the export is fetched as a raw response and not
// through the boss helper.
it('exports sales without executable formulas, and says if some are missing', async () => {
  const service = createTestService()
  const { data } = await service.request('POST', '/independent/login-by-id', {
    id: '13800000002',
    password: 'Kelvra2027',
  })
  const authorization = `Bearer ${data.token as string}`
  await service.request(
    'POST',
    '/factory/sales',
    { product_name: '=1+1', quantity: 1, unit_price: 5 },
    { authorization },
  )
  const file = await service.fetch(
    new Request('http://localhost/api/factory/sales-export?limit=1', { headers: { authorization } }),
  )
  const text = await file.text()
  const lines = text.split('\r\n')
  // With a limit of 1 and more than one active sale, the note comes first, then the column names,
  // then the newest sale.
  expect(lines[0]).toMatch(/共 \d+ 笔销售，这里是最近的 1 笔/)
  expect(lines[1]).toContain('"品名","数量"')
  // The apostrophe before the equals sign makes spreadsheet programs show the product name as text
  // instead of calculating it.
  expect(lines[2]).toContain(`"'=1+1","1"`)
  service.close()
})

it('stores the first payment terms of a customer, even if the edit doesn’t name them as changed', async () => {
  const { boss, post, close } = await tryTrade()
  const { id } = await post('/factory/customers', { name: '新客户' })
  const edit = (fields: Fields) => boss('PUT', `/factory/customers/${id}`, { name: '新客户', ...fields })
  const credit = { default_payment_mode: 'credit', default_payment_days: 45 }
  // The snapshot names only the remark as changed. The customer has no payment terms yet, so the
  // ones sent along are stored anyway.
  const first = await edit({ ...credit, remark: '熟', expected_snapshot: { remark: '' } })
  expect(first.data).toMatchObject({ ...credit, remark: '熟' })
  // Terms that a colleague has entered since stay.
  const cash = { default_payment_mode: 'cash', default_payment_days: 0 }
  // Now terms exist and the snapshot again leaves them out, so cash is ignored and credit with 45
  // days stays, while the remark is cleared.
  const second = await edit({ ...cash, remark: '', expected_snapshot: { remark: '熟' } })
  expect(second.data).toMatchObject({ ...credit, remark: '' })
  close()
})
