import { expect, it } from 'vitest'
import { button, KEPT, people, useApp } from './support'

const app = useApp()

interface Product {
  id: number
  name: string
  unit_price: number
  specification: string
}

it('a price edited in two windows is told as a conflict, and nothing typed is lost', async () => {
  const windows = await Promise.all(
    [1280, 390].map((width) => app.open('/factory/products', { as: people.boss, width })),
  )
  const [office, phone] = windows as [(typeof windows)[0], (typeof windows)[0]]
  const name = '法兰底座 25管'
  const row = office.getByRole('row', { name })
  await row.getByRole('button', { name: '操作' }).click()
  await button(office, '编辑').click()
  await phone.getByRole('button', { name }).click()
  await button(phone, '编辑').click()

  await phone.getByLabel('单价(元)').fill('0.5')
  await phone.getByRole('textbox', { name: '规格' }).fill('25管 加厚')
  await button(phone, '保存').click()
  await phone.getByText('已保存').waitFor()

  await office.getByLabel('单价(元)').fill('0.6')
  await button(office, '保存').click()
  await office.getByText('这个产品刚被别人改过').waitFor()
  expect(await office.getByLabel('单价(元)').inputValue()).toBe('0.6')
  await row.getByText('25管 加厚').waitFor()
  await button(office, '保存').click()
  await office.getByText('已保存').waitFor()

  const { list } = await app.ask<{ list: Product[] }>(people.boss, '/factory/products')
  expect(list.find((product) => product.name === name)).toMatchObject({
    unit_price: 0.6,
    specification: '25管 加厚',
  })
})

it('a price that waited for the connection never comes back after a newer one', async () => {
  const page = await app.open('/factory/products', { as: people.boss })
  const name = '法兰底座 25管'
  const price = async () => {
    const { list } = await app.ask<{ list: Product[] }>(people.boss, '/factory/products')
    return list.find((product) => product.name === name)?.unit_price
  }
  async function setPrice(price: string) {
    await page.getByRole('button', { name }).click()
    await button(page, '编辑').click()
    await page.getByLabel('单价(元)').fill(price)
    await button(page, '保存').click()
  }
  await page.route('**/factory/products/*', (route) => route.abort(), { times: 1 })
  await setPrice('0.7')
  await page.getByText(KEPT).waitFor()
  await setPrice('0.8')
  await page.getByText('已保存').waitFor()
  const flushed = page.waitForResponse('**/factory/products*')
  await page.reload()
  await flushed
  await page.getByRole('button', { name }).waitFor()

  expect(await price()).toBe(0.8)
  expect(await page.getByText('查看未入账').count()).toBe(0)
})
