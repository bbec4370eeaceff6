import { expect, it } from 'vitest'
import { button, loseAnswer, PASSWORD, people, useApp } from './support'

const app = useApp()
type Rows = { list: Record<string, unknown>[] }

/** Somebody who has never been here. */
async function newcomer(phone: string) {
  const send = (path: string, body: object) =>
    fetch(`${app.url}/api${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  await send('/independent/send-sms', { phone, purpose: 'register' })
  const form = { username: `新人${phone.slice(-4)}`, phone, password: PASSWORD, sms_code: '246810' }
  await send('/independent/register', { ...form, salary_type: 'piece' })
  return phone
}

/** Chooses the only tutorial there is, and says yes to real data. */
async function begin(phone: string, width?: number) {
  const page = await app.open('/tutorials', { as: phone, width })
  const resume = async () => {
    await page.getByRole('radio').first().click()
    await page.getByRole('checkbox').click()
    await button(page, '开始教学').click()
    await page.getByText('正在应用到真实业务').waitFor()
  }
  await resume()
  const next = (heading: string) => page.getByRole('heading', { name: heading }).last().waitFor()
  return { page, resume, next, confirm: () => button(page, '确认我已完成').click() }
}

it('a new boss does everything once, from the first product to the first report', async () => {
  const boss = await newcomer('13911112222')
  await app.ask(boss, '/factory/create', { factory_name: '新星塑料厂' })
  const { page, next, confirm } = await begin(boss)
  const field = (label: string) => page.getByLabel(label, { exact: true })

  await button(page, '完成此步').click()
  await next('添加第一个产品')
  await field('产品名称').fill('塑料盒')
  await field('默认单价').fill('0.5')
  await button(page, '确认并添加').click()
  await next('建立产品和配方模板')
  await button(page, '确认建立模板').click()
  await next('邀请员工加入工厂')
  await button(page, '生成邀请码').click()
  const invitation = page.getByText('邀请码：')
  const code = /([A-Z0-9]{6})/.exec(await invitation.innerText())![1]!
  await next('建立一个仓库')
  await field('仓库名称').fill('原材料仓')
  await button(page, '确认建立仓库').click()

  await next('添加材料和产品结构')
  await confirm()
  // What is missing is said, and the step stays.
  await page.getByText('还没有找到带材料明细的产品配方').first().waitFor()
  const { list: materials } = await app.ask<Rows>(boss, '/factory/materials')
  const recipe = [{ material_id: materials[0]!.id, quantity: 2 }]
  await app.ask(boss, '/factory/product-wizard', {
    name: '礼盒',
    unit: '个',
    unit_price: 1,
    bom_items: recipe,
  })
  await confirm()
  await next('建立车间和班组')
  const { list: products } = await app.ask<Rows>(boss, '/factory/products')
  const box = products.find(({ name }) => name === '塑料盒')!
  const team = await app.ask<{ id: number }>(boss, '/factory/groups', { name: '注塑组' })
  await confirm()
  await next('把产品分配给班组')
  await app.ask(boss, `/factory/groups/${team.id}/products`, { product_ids: [box.id] }, 'PUT')
  await confirm()
  await next('设置有效工价')
  const tier = await app.ask<{ id: number }>(boss, '/salary-rate/tiers', { tier_name: '普工' })
  const prices = [{ tier_id: tier.id, unit_price: 0.6 }]
  await app.ask(boss, '/salary-rate/tier-prices', { product_id: box.id, prices })
  await confirm()

  await next('确认员工加入并分配')
  const worker = await newcomer('13911113333')
  await app.ask(worker, '/factory/invite-codes/redeem', { code })
  await confirm()
  await next('完成第一次报工')
  await app.ask(worker, '/factory/records', { product_id: box.id, quantity: 20 })
  await confirm()
  await next('查看生产进度和工资')
  await confirm()
  await page.getByText(/^最新报工 20个/).waitFor()
  await next('查看经营结果')
  await confirm()
  await page.getByRole('heading', { name: '教学已完成' }).waitFor()

  const named = (rows: Rows, name: string) => rows.list.filter((row) => row.name === name).length
  expect(named(await app.ask(boss, '/factory/products'), '塑料盒')).toBe(1)
  expect(named(await app.ask(boss, '/factory/warehouses'), '原材料仓')).toBe(1)
})

it("a worker's first report exists once, though its answer got lost", async () => {
  const worker = people.factoryWorker
  const before = await app.ask<{ total: number }>(worker, '/factory/records')
  const { page, next, resume } = await begin(worker)
  await button(page, '完成此步').click()
  await next('查看我的岗位和可报产品')
  await button(page, '打开报工页面').click()
  await page.getByText('今日工资').first().waitFor()
  await page.goBack()
  await resume()
  await button(page, '确认我已完成').click()

  await next('提交第一次报工')
  const { list } = await app.ask<Rows>(worker, '/factory/products')
  const product = list.find(({ price_mode }) => price_mode !== 'per_weight')!
  await page.getByLabel('产品或工作名称').fill(String(product.name))
  await page.getByLabel('完成数量').fill('12')
  await page.getByLabel('单位').fill(String(product.unit))
  await loseAnswer(page, '**/api/factory/records')
  await button(page, '确认并提交').click()
  await page.getByRole('alert').first().waitFor()
  await button(page, '确认并提交').click()
  await page.getByText('员工报工结果已读回').waitFor()
  const after = await app.ask<{ total: number }>(worker, '/factory/records')
  expect(after.total - before.total).toBe(1)
})
