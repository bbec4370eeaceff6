/*
 * Tests how products are created and edited when something gets in the way: a lost response,
 * missing rights, a second window or an older queued write. They work through the forms and then
 * read the products back, mostly through the API, to see what was really stored. Two tests depend
 * on order: both windows open their forms before either saves, and a request is blocked just
 * before the save that should fail.
 */
import { expect, it } from 'vitest'
import {
  button,
  waitForClosedOverlay,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  people,
  waitForToast,
  useApp,
} from './support'

const app = useApp()

/**
 * Just the fields of a product that these tests read.
 */
interface Product {
  id: number
  name: string
  unit_price: number
  specification: string
}

it('creates a product with recipe, by-product and tier prices once when the response is lost', async () => {
  const page = await app.open('/factory/products', { as: people.boss })
  await button(page, '新增产品').click()
  const wizard = page.getByRole('dialog', { name: '新增产品' })
  await wizard.getByLabel('产品名称').fill('圆桌腿')
  await wizard.getByRole('button', { name: /^计量单位/ }).click()
  await button(page, '只').click()
  await button(page, '下一步').click()

  await button(page, '添加用料').click()
  await page.getByRole('searchbox', { name: '搜索名称' }).fill('冷轧')
  await page.getByRole('button', { name: '冷轧钢板' }).click()
  await button(page, '添加副产出').click()
  await button(page, '钢板边角料').click()
  const offcuts = wizard.getByRole('region', { name: '副产出 1' })
  await offcuts.getByLabel('数量').fill('0.2')
  await offcuts.getByRole('button', { name: /^入库仓库/ }).click()
  await button(page, '废料仓').click()
  await button(page, '下一步').click()

  await wizard.getByRole('textbox', { name: '学徒' }).fill('2.5')
  await wizard.getByRole('textbox', { name: '普工' }).fill('3')
  await button(page, '完成保存').click()
  // The amount of the material was left empty on the recipe step, so saving from the price step is
  // refused.
  await waitForToast(page, '请完善平产品第1条用料')
  // Types into whatever has the focus. This works only if the refused save has led back to the
  // recipe step and focused the empty amount.
  await page.keyboard.type('1.2')
  await button(page, '下一步').click()
  // Set up after the refused save, so that it applies to the request that really creates the
  // product.
  await loseResponse(page, '**/api/factory/product-wizard')
  await button(page, '完成保存').click()
  await page.getByText('没收到回音').waitFor()
  // The user saves again without knowing that the first request arrived. The server must not
  // create a second product.
  await button(page, '完成保存').click()
  await waitForToast(page, '产品创建成功')

  await page.getByRole('searchbox', { name: /^搜索产品名称/ }).fill('圆桌')
  const row = page.getByRole('button', { name: '圆桌腿' })
  // The range comes from the two prices entered above, 2.5 and 3; the tiers left empty don't
  // count.
  await row.getByText('¥2.50~3.00/只 · 2 档工价').waitFor()
  await row.click()
  await button(page, '查看用料').click()
  await page.getByText('用量 → 1.2 千克').waitFor()
  const { list } = await app.request<{ list: Product[] }>(people.boss, '/factory/products')
  const made = list.filter(({ name }) => name === '圆桌腿')
  // Two rows here would mean that the repeated save was booked twice.
  expect(made).toHaveLength(1)
  const recipe = await app.request<{ list: object[] }>(
    people.boss,
    `/factory/products/${made[0]!.id}/bom-materials`,
  )
  expect(recipe.list).toMatchObject([{ material_name: '冷轧钢板', quantity: 1.2, unit: '千克' }])
})

it('lets users without access to stock and wages add products, if they may', async () => {
  // Shared by both pages opened below, so the final check covers the admin and the manager.
  const refused: string[] = []
  const open = (as: string) =>
    app.open('/factory/products', {
      as,
      // Listening through `before` is meant to catch refusals while the page loads, which a
      // listener added after `open` would miss.
      before: (page) =>
        page.on('response', (response) => response.status() === 403 && refused.push(response.url())),
    })
  const page = await open(people.admin)
  await button(page, '新增产品').click()
  await page.getByRole('dialog').getByLabel('产品名称').fill('门挡')
  await button(page, '下一步').click()
  await button(page, '下一步').click()
  await page.getByText('工价由有工资权限的人填写').waitFor()
  await button(page, '完成保存').click()
  await waitForToast(page, '产品创建成功')

  const other = await open(people.manager)
  // Waits for the list first, since `count()` below would also return 0 on an empty page.
  await other.getByRole('button', { name: '门挡' }).waitFor()
  expect(await button(other, '新增产品').count()).toBe(0)
  // The page must not even ask for stock or wage data that the user may not see.
  expect(refused).toEqual([])
})

it('reports a price edited in two windows as a conflict, and keeps the typed values', async () => {
  const windows = await Promise.all(
    [1280, 390].map((width) => app.open('/factory/products', { as: people.boss, width })),
  )
  const [office, phone] = windows as [(typeof windows)[0], (typeof windows)[0]]
  const name = '法兰底座 25管'
  // The wide window shows products as table rows with a menu, the narrow one as buttons.
  const row = office.getByRole('row', { name })
  await row.getByRole('button', { name: '操作' }).click()
  await button(office, '编辑').click()
  // The phone's form opens before any save, so both forms start from the same values.
  await phone.getByRole('button', { name }).click()
  await button(phone, '编辑').click()

  await phone.getByLabel('单价(元)').fill('0.5')
  // Only the phone changes the specification. The office form still holds the old one, which must
  // not come back with its save.
  await phone.getByRole('textbox', { name: '规格' }).fill('25管 加厚')
  await button(phone, '保存').click()
  await waitForToast(phone, '已保存')

  await office.getByLabel('单价(元)').fill('0.6')
  await button(office, '保存').click()
  await office.getByText('刚被别人改过').waitFor()
  await office.locator('[data-now="别人刚改成：0.5"]').waitFor()
  // The conflict shows the other price, 0.5, beside the field but leaves the typed 0.6 alone.
  expect(await office.getByLabel('单价(元)').inputValue()).toBe('0.6')
  await row.getByText('25管 加厚').waitFor()
  // Saving again after the notice counts as the user's decision and goes through.
  await button(office, '保存').click()
  await waitForToast(office, '已保存')

  const { list } = await app.request<{ list: Product[] }>(people.boss, '/factory/products')
  // The result combines both edits: the price from the office and the specification from the
  // phone.
  expect(list.find((product) => product.name === name)).toMatchObject({
    unit_price: 0.6,
    specification: '25管 加厚',
  })
})

it('never replaces a newer price with a queued one', async () => {
  const page = await app.open('/factory/products', { as: people.boss })
  const name = '法兰底座 25管'
  // Asks the server directly, because the page may show a queued price instead.
  const price = async () => {
    const { list } = await app.request<{ list: Product[] }>(people.boss, '/factory/products')
    return list.find((product) => product.name === name)?.unit_price
  }
  await page.getByRole('button', { name }).click()
  await button(page, '编辑').click()
  // Only one request is blocked, so the next save gets through. The route is set right before
  // saving because any matching request, a read included, would use it up.
  await page.route('**/factory/products/*', (route) => route.abort(), { times: 1 })
  await page.getByLabel('单价(元)').fill('0.7')
  await button(page, '保存').click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The form shows the queued price as if it were saved.
  await page.getByRole('button', { name }).click()
  await button(page, '编辑').click()
  // Polls because the form may fill in its values a moment after it opens.
  await expect.poll(() => page.getByLabel('单价(元)').inputValue()).toBe('0.7')
  await page.getByLabel('单价(元)').fill('0.8')
  await button(page, '保存').click()
  await waitForToast(page, '已保存')
  await waitForClosedOverlay(page)
  // The wait starts before the reload, or a quick response could be missed.
  const flushed = page.waitForResponse('**/factory/products*')
  await page.reload()
  await flushed
  await page.getByRole('button', { name }).waitFor()

  // The queued 0.7 is older than the saved 0.8. Sending it after the reload would have brought the
  // old price back.
  expect(await price()).toBe(0.8)
  // The outdated entry must not stay behind as unbooked either.
  expect(await page.getByText('查看未入账').count()).toBe(0)
})
