/*
 * Plays two guided tutorials in a browser, one as a signed-in factory worker and one as a visitor
 * who signs in on the way. The first reads the worker's record total through the API before and
 * after, so its result is a difference that doesn't depend on existing records. The second checks
 * only what the page shows.
 */
import { expect, it } from 'vitest'
import { button, loseResponse, PASSWORD, people, useApp } from './support'

const app = useApp()
type Rows = { list: Record<string, unknown>[] }

it("creates a worker's first report once when the response is lost", async () => {
  const worker = people.factoryWorker
  const before = await app.request<{ total: number }>(worker, '/factory/records')
  const page = await app.open('/tutorials', { as: worker })
  // Takes the last match, since waitFor fails when several headings share the name.
  const next = (heading: string) => page.getByRole('heading', { name: heading }).last().waitFor()
  await page.getByRole('radio').first().click()
  await page.getByRole('checkbox').click()
  await button(page, '开始教学').click()
  await button(page, '知道了，下一步').click()
  await next('查看我的岗位和可报产品')
  await button(page, '打开报工页面').click()
  await page.getByText('今日工资').first().waitFor()
  await page.goBack()
  await button(page, '确认我已完成').click()

  await next('提交第一次报工')
  const { list } = await app.request<Rows>(worker, '/factory/products')
  // The steps below enter a count of pieces, so a product paid by weight won't do. Without another
  // one, the next line throws.
  const product = list.find(({ price_mode }) => price_mode !== 'per_weight')!
  await page.getByLabel('产品或工作名称').fill(String(product.name))
  await page.getByLabel('完成数量').fill('12')
  await page.getByLabel('单位').fill(String(product.unit))
  // Must be set up before the click that submits the report.
  await loseResponse(page, '**/api/factory/records')
  await button(page, '确认并提交').click()
  await page.getByRole('alert').first().waitFor()
  await button(page, '确认并提交').click()
  await page.getByText('员工报工结果已读回').waitFor()
  const after = await app.request<{ total: number }>(worker, '/factory/records')
  // The form was submitted twice, so a difference of 2 would mean that the repeated report was
  // stored as a second one.
  expect(after.total - before.total).toBe(1)
})

it("leads a visitor to the tutorial after signing in, and shows a supplier the customer's name", async () => {
  const page = await app.open('/tutorials')
  await button(page, '登录').click()
  await page.getByLabel('工号 / 手机号').fill(people.worker)
  await page.getByLabel('密码', { exact: true }).fill(PASSWORD)
  await button(page, '登 录').click()
  await page.waitForURL('**/tutorials')
  await page.getByRole('radio', { name: /供应商 · 永发五金制品厂/ }).click()
  await page.getByRole('checkbox').click()
  await button(page, '开始教学').click()
  await button(page, '知道了，下一步').click()
  await page.getByText('送给 永发五金制品厂').waitFor()
  await page.getByLabel('货物名称').fill('纸箱')
  await page.getByLabel('数量').fill('10')
  await page.getByLabel('单位').fill('箱')
  await page.getByLabel('单价').fill('2.5')
  await button(page, '确认并记录').click()
  await page.getByText('已记到「永发五金制品厂」的货款里').waitFor()
})
