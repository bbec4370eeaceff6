/*
 * End-to-end test of a boss's equipment list: a machine is added, another is shown as overdue for
 * maintenance, and recording a repair clears that mark on the page and in the API.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()
/**
 * The Swedish locale writes dates as year-month-day in local time, whereas toISOString would use
 * UTC. day(-5) is five days ago, which makes the machine overdue.
 */
const day = (from: number) => new Date(Date.now() + from * 86_400_000).toLocaleDateString('sv')

it('lets a boss add a machine, see that maintenance is due, and record it', async () => {
  await app.request(people.boss, '/factory/equipment', { name: '液压冲床', next_maintain_date: day(-5) })
  const page = await app.open('/factory/equipment', { as: people.boss })
  await button(page, '新增设备').click()
  await button(page, '保存').click()
  await page.getByText('请填写设备名称').first().waitFor()
  await page.getByLabel('设备名称', { exact: true }).fill('点焊机')
  await page.getByLabel('采购价格(元)').fill('12000')
  await button(page, '保存').click()
  await waitForToast(page, '添加成功')

  const machine = page.getByRole('button').filter({ hasText: '液压冲床' })
  await machine.getByText('维保逾期').waitFor()
  await machine.click()
  await page.getByText('暂无维修记录').waitFor()
  await button(page, /新增维修记录/).click()
  const fault = page.getByLabel('故障描述')
  // fill() would set the value without a paste event, so one is dispatched by hand. It is
  // cancelable so that the page can stop it: 268 characters exceed the limit of 200, and nothing
  // may be inserted.
  await fault.evaluate((field) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text', '漏'.repeat(268))
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  })
  await waitForToast(page, '没有粘贴：这里最多 200 字，粘贴后有 268 字')
  await fault.fill('油管漏油')
  await page.getByLabel('维修人').fill('老李')
  await page.getByLabel('费用(元)').fill('350')
  await button(page, '保存').click()
  await page.getByText('维修人：老李').waitFor()
  // The overdue mark must go without a reload.
  await machine.getByText('维保逾期').waitFor({ state: 'hidden' })
  const { list } = await app.request<{ list: object[] }>(people.boss, '/factory/equipment?keyword=液压')
  expect(list).toMatchObject([{ maintain_overdue: false }])
})
