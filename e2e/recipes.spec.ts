/*
 * Tests production batches and the recipe form. One test loses the response to a batch and
 * compares the stock before and after. Another creates a material from within a new recipe, and
 * the last edits the same recipe in two windows. Both windows must have the form open before the
 * first save, or there would be no conflict.
 */
import { expect, it } from 'vitest'
import { button, waitForClosedOverlay, KEPT_OFFLINE_TEXT, people, waitForToast, useApp } from './support'

const app = useApp()

it('changes the stock once when the response to a batch is lost', async () => {
  interface Stock {
    list: { material_name: string; quantity: number }[]
  }
  // Adds up all rows of the material, since its stock may be spread over several.
  const steel = async () => {
    const { list } = await app.request<Stock>(people.boss, '/factory/inventory?pageSize=500')
    return list
      .filter(({ material_name }) => material_name === '冷轧钢板')
      .reduce((sum, { quantity }) => sum + Number(quantity), 0)
  }
  const before = await steel()
  const page = await app.open('/factory/bom', { as: people.boss, width: 1280 })
  let attempts = 0
  await page.route('**/factory/production/batch', async (route) => {
    // The counter is 0 on the first request, which falls through to the lines below. Later ones
    // see 1 or more and pass unchanged.
    if (attempts++) return route.continue()
    // The request really reaches the server; only the page doesn't learn of it.
    await route.fetch()
    await route.abort()
  })
  await button(page, '批量生产').first().click()
  await page.getByLabel('生产数量').fill('2')
  await button(page, '确认生产报工').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await waitForClosedOverlay(page)
  // The queued batch is kept after a reload.
  await page.reload()
  // The queue sends the batch again after the reload, and the server answers as if it were booked
  // now.
  await waitForToast(page, '已入账')
  // Two batches use 62 each, 124 in total. Booking the repeated request as well would take 248.
  expect(await steel()).toBe(before - 2 * 62)
})

it('lets a user create a missing material within a new recipe', async () => {
  const page = await app.open('/factory/bom', { as: people.boss })
  // Some services return only the id of the new material.
  await page.route('**/factory/materials', async (route) => {
    if (route.request().method() === 'GET') return route.continue()
    // The material is really created, but the answer is cut down to its id. The form has to take
    // name and unit from what the user typed.
    const response = await route.fetch()
    const { data } = (await response.json()) as { data: { id: number } }
    await route.fulfill({ response, json: { code: 0, data: { id: data.id } } })
  })
  await button(page, '新增配方').click()
  await page.getByLabel('配方名称', { exact: true }).fill('不锈钢门框')
  await page.getByRole('button', { name: /^消耗料/ }).click()
  await page.getByRole('searchbox', { name: '搜索料...' }).fill('不锈钢带')
  await page.getByText('没有找到“不锈钢带”').waitFor()
  await button(page, '＋ 新建物料').click()
  await page.getByLabel('单位', { exact: true }).fill('千克')
  await button(page, '创建并使用').click()
  await button(page, '消耗料：不锈钢带').waitFor()
  // The typed unit is carried over into the recipe line.
  expect(await page.getByLabel('数量单位').inputValue()).toBe('千克')
  await page.getByLabel('消耗数量').fill('6')
  await button(page, '+ 添加').click()
  // Missing values are marked in their line, which gets the focus.
  await button(page, '创建配方').click()
  const product = page.getByRole('region', { name: '产出 1' }).getByRole('button', { name: /^产品/ })
  await expect.poll(() => product.getAttribute('aria-invalid')).toBe('true')
  // Pressed without a target: it opens the product picker only if the focus is on the marked
  // button.
  await page.keyboard.press('Enter')
  await page.getByRole('searchbox', { name: '搜索产品...' }).fill('角码')
  await button(page, /^加厚角码 30/).click()
  await page.getByLabel('数量', { exact: true }).fill('2')
  await button(page, '创建配方').click()
  await page.getByText('消耗料：不锈钢带 ×6').waitFor()
})

it("shows another window's changes to a recipe before it is overwritten", async () => {
  const windows = await Promise.all(
    [1280, 390].map((width) => app.open('/factory/bom', { as: people.boss, width })),
  )
  // Opens the first recipe in both windows, so the office form keeps the old quantity while the
  // phone saves.
  for (const page of windows) await button(page, '编辑').first().click()
  const [office, phone] = windows as [(typeof windows)[0], (typeof windows)[0]]
  const type = (page: typeof office, quantity: string) =>
    page.getByRole('region', { name: '产出 1' }).getByLabel('数量', { exact: true }).fill(quantity)
  await type(phone, '600')
  await button(phone, '保存修改').click()
  await waitForToast(phone, '配方更新成功')
  await type(office, '550')
  await button(office, '保存修改').click()
  // The first save from the office isn't carried out but shows the phone's 600. Saving once more
  // overwrites it with 550.
  await office.getByText('别人刚改成：防盗插销 6寸 600个').waitFor()
  await button(office, '保存修改').click()
  await waitForToast(office, '配方更新成功')
  await office.getByText('防盗插销 6寸 ×550个').waitFor()
})
