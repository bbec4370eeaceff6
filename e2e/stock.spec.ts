/*
 * Drives the stock pages as a keeper or the boss and compares what they show with what the service
 * holds. Where goods are taken out or moved, the test reads the quantity first through `stockOf`
 * and expects a difference from it, so the amounts in the demonstration data may change.
 * `app.request` doesn't go through the browser: it plays the colleague, and still works while the
 * page is offline. `useApp` starts a new service for each test, so several can take from the same
 * goods.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface StockRow {
  warehouse_id: number
  material_id: number
  item_name: string
  warehouse_name: string
  quantity: number
}
/**
 * Matches the whole name and returns a row for each warehouse that holds the goods. Tests that
 * destructure a single row count on the goods lying in one warehouse. `toMatchObject` compares the
 * length too, so an unexpected second row fails.
 */
const stockOf = async (name: string) =>
  (await app.request<{ list: StockRow[] }>(people.boss, '/factory/inventory')).list.filter(
    ({ item_name }) => item_name === name,
  )

const row = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
const typeQuantity = (page: Page, quantity: string) => page.getByLabel('数量').fill(quantity)

it('shows the remaining stock when a colleague has taken goods out first, and continues from there', async () => {
  const name = '加厚角码 30×30'
  const [{ warehouse_id, material_id, quantity }] = (await stockOf(name)) as [StockRow]
  const text = (count: number) => count.toLocaleString('zh-CN')
  const page = await app.open('/factory/warehouse?tab=1', { as: people.warehouse })
  await row(page, name).click()
  await button(page, '出库').click()
  await typeQuantity(page, '500')
  // The page must have loaded the old stock before the colleague's withdrawal, or it would have no
  // outdated figure to correct.
  await page.getByText(`出库后剩`).waitFor()
  await app.request(people.boss, '/factory/inventory/adjust', { warehouse_id, material_id, quantity: -100 })

  // This first attempt books nothing, because the stock changed in the meantime. The page shows
  // the new figure and keeps the typed 500, so that a second click is enough. Together 100 + 500
  // are gone, hence the 600 below.
  await button(page, '确认出库').click()
  await page.getByText(`现存 ${text(quantity - 100)}`).waitFor()
  expect(await page.getByLabel('数量').inputValue()).toBe('500')
  await button(page, '确认出库').click()
  await waitForToast(page, '出库成功')

  const remaining = text(quantity - 600)
  await row(page, name).filter({ hasText: remaining }).waitFor()
  await page.getByRole('tab', { name: '库存查询' }).click()
  await row(page, name).filter({ hasText: remaining }).click()
  await page.getByRole('dialog').getByText('-500').waitFor()
  expect(await stockOf(name)).toMatchObject([{ quantity: quantity - 600 }])
  const { list } = await app.request<{ list: { quantity_after: number }[] }>(
    people.boss,
    `/factory/inventory/logs?item_id=${material_id}&type=product&limit=1`,
  )
  expect(list).toMatchObject([{ quantity_after: quantity - 600 }])
  // Nothing is left in the queue that would block the payment of wages.
  await page.goto(`${app.url}/factory/outbox-pending`)
  await page.getByText('暂无未入账单据').waitFor()
})

it('transfers goods once when the response is lost', async () => {
  const name = '冷轧钢板'
  const [{ quantity }] = (await stockOf(name)) as [StockRow]
  const page = await app.open('/factory/multi-warehouse', { as: people.boss })
  await button(page, '调拨').first().click()
  await button(page, /^调入仓库/).click()
  await button(page, '成品仓').click()
  await button(page, /^物料/).click()
  await button(page, name).click()
  await typeQuantity(page, '600')
  await page.getByText(`出库后剩`).waitFor()
  // Set up only now, so that the one lost response is that of the transfer. The service has booked
  // it by then, while the page has to assume that it may not have.
  await loseResponse(page, '**/multi-warehouse/transfer')
  await button(page, '确认调拨').click()
  // It is sent again by itself, and the service recognises it.
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await backOnline(page)
  await waitForToast(page, '已入账')

  const rows = await stockOf(name)
  // The order of the rows counts here. The second warehouse had no row before; a transfer booked
  // twice would leave 1200 there.
  expect(rows.map((row) => [row.warehouse_name, row.quantity])).toEqual([
    ['原材料仓', quantity - 600],
    ['成品仓', 600],
  ])
  await page.getByRole('tab', { name: '调拨记录' }).click()
  await page.getByText('-600').waitFor()
  // `count` doesn't wait, so the line before makes sure that the records are loaded.
  expect(await page.getByText('+600').count()).toBe(1)
})

it('lets a keeper book new and known goods into his warehouse, and find them by two letters', async () => {
  const name = '锌合金型材'
  // Creates the material without any stock, so the keeper's entry is the first to bring it into a
  // warehouse.
  await app.request(people.boss, '/factory/materials', { name, unit: '千克' })
  const page = await app.open('/factory/inventory', { as: people.warehouse })
  await page.getByRole('tab', { name: '入库/出库' }).click()
  await button(page, '提交').click()
  await page.getByText('请选择仓库').first().waitFor()
  await button(page, /^仓库：/).click()
  await button(page, '原材料仓').click()
  await button(page, /^物料：/).click()
  await button(page, name).click()
  await typeQuantity(page, '50.5')
  await button(page, '提交').click()
  await waitForToast(page, '入库成功')
  await page.getByRole('tab', { name: '库存列表' }).click()
  // The two characters are from the middle of the name, so a search by its beginning wouldn't find
  // the goods.
  await page.getByPlaceholder('搜索名称或规格').fill('合金')
  await row(page, name).filter({ hasText: '50.5' }).waitFor()
})

it('books a withdrawal entered offline, though others took from the same stock', async () => {
  const name = '磁铁'
  const [{ warehouse_id, material_id, quantity }] = (await stockOf(name)) as [StockRow]
  const text = (count: number) => count.toLocaleString('zh-CN')
  const page = await app.open('/factory/inventory', { as: people.warehouse })
  await page.getByRole('tab', { name: '入库/出库' }).click()
  await button(page, /^仓库：/).waitFor()
  // Enters a withdrawal and submits it offline. `held` is the stock that the form must show before
  // the quantity is typed. On the second call the page is already offline, so the choices and the
  // stock have to come from what it has kept.
  const takeOut = async (count: number, held: number) => {
    await page.getByRole('tab', { name: '出库', exact: true }).click()
    await button(page, /^仓库：/).click()
    await button(page, '原材料仓').click()
    await button(page, /^物料：/).click()
    await button(page, name).click()
    await page.getByText(text(held)).first().waitFor()
    await typeQuantity(page, String(count))
    await page.context().setOffline(true)
    await button(page, '提交').click()
  }
  await takeOut(100, quantity)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The queued 100 must already be subtracted from the stock shown, though the service knows
  // nothing of them yet.
  await takeOut(50, quantity - 100)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await app.request(people.boss, '/factory/inventory/adjust', { warehouse_id, material_id, quantity: -10 })

  // The browser itself reports the restored connection here, so `backOnline` isn't needed.
  await page.context().setOffline(false)
  await page.getByRole('tab', { name: '库存列表' }).click()
  // Both queued entries and the colleague's withdrawal count: 100 + 50 + 10 = 160.
  await row(page, name)
    .filter({ hasText: text(quantity - 160) })
    .waitFor()
  await page.goto(`${app.url}/factory/outbox-pending`)
  await page.getByText('暂无未入账单据').waitFor()
})

it('counts an entry once when the response is lost, and continues from the new stock', async () => {
  const name = '磁铁'
  const [{ material_id, quantity }] = (await stockOf(name)) as [StockRow]
  const text = (count: number) => count.toLocaleString('zh-CN')
  const page = await app.open('/factory/inventory', { as: people.warehouse })
  const choose = async (warehouse: string) => {
    await page.getByRole('tab', { name: '出库', exact: true }).click()
    await button(page, /^仓库：/).click()
    await button(page, warehouse).click()
    await button(page, /^物料：/).click()
    await button(page, name).click()
  }
  await page.getByRole('tab', { name: '入库/出库' }).click()
  await choose('原材料仓')
  await typeQuantity(page, '100')
  // Every response is lost, however often the entry is sent.
  await page.route('**/inventory/adjust', async (route) => {
    // The service books the entry before the response is dropped. Unlike with `loseResponse`, this
    // also happens to repeated attempts, so the entry stays queued.
    await route.fetch()
    await route.abort()
  })
  await button(page, '提交').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)

  await page.getByRole('tab', { name: '库存列表' }).click()
  // The entry is booked and still queued at once. Subtracting it for both reasons would show 200
  // less instead of 100.
  await row(page, name)
    .filter({ hasText: text(quantity - 100) })
    .waitFor()
  await page.unroute('**/inventory/adjust')
  await page.getByRole('tab', { name: '入库/出库' }).click()
  await choose('原材料仓')
  await typeQuantity(page, '100')
  await page.getByText(`现存 ${text(quantity - 100)}`).waitFor()
  await button(page, '提交').click()
  await waitForToast(page, '出库成功')
  // Two separate entries of 100 were made. If a repeated attempt had counted as a new entry, more
  // than 200 would be missing.
  expect(await stockOf(name)).toMatchObject([{ material_id, quantity: quantity - 200 }])
})
