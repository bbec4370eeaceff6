/*
 * Records a day and then some hours on the page of an independent worker, with the first response
 * lost, and counts the booked entries after each step.
 */
import { expect, it } from 'vitest'
import { button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

it('queues a day when the response is lost, books it once, and clears the form', async () => {
  const booked = await app.countEntries()
  const page = await app.open('/freeman-record', { as: people.worker })
  const save = button(page, '保存记工')
  expect(await save.isDisabled()).toBe(true)
  await page.getByLabel('天工资(元)').fill('300')
  await page.getByLabel('出勤比例').fill('0.5')
  await page.getByText('= 150.00 元').waitFor()
  await loseResponse(page, '**/api/independent/records')
  await save.click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The day is booked although the page still keeps it for upload.
  expect(await booked()).toBe(1)

  await page.getByRole('tab', { name: /^小时工/ }).click()
  await page.getByLabel('工时(h)').fill('3')
  await save.click()
  // Empty again, for the next entry.
  await page.locator('input:placeholder-shown >> nth=0').and(page.getByLabel('工时(h)')).waitFor()
  expect(await booked()).toBe(2)

  // Starts waiting before the reload, so that the message can't be missed. The upload repeats the
  // kept day, and the count stays at 2.
  await Promise.all([waitForToast(page, '已入账'), page.reload()])
  expect(await booked()).toBe(2)
})
