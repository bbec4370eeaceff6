/*
 * Follows one wage advance from the worker's request to the boss's approval and the payroll, with
 * a browser page for each of the two. After each stage, the deduction in the salary preview is
 * read again through the API and compared with the value from the start. The stages depend on each
 * other and must run in this order.
 */
import { expect, it } from 'vitest'
import { monthOf } from '../src/core/format/dates'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

it('deducts an approved advance from the wages once', async () => {
  const month = monthOf()
  const { user } = await app.signIn(people.factoryWorker)
  // A function, not a value, because the preview has to be fetched anew at each stage.
  const deducted = async () =>
    (
      await app.request<{ borrow_deduct: number }>(
        people.factoryWorker,
        `/factory/salaries/preview?user_id=${user.id}&month=${month}`,
      )
    ).borrow_deduct
  // At the start of a month, the wages are too low for a deduction.
  const [year, number] = month.split('-').map(Number)
  const otherIncome = { user_ids: [user.id], year, month: number, amount: 2000, description: '盘点' }
  await app.request(people.boss, '/salary/other-income/batch', otherIncome)
  const before = await deducted()

  const worker = await app.open('/factory/worker-borrowing', { as: people.factoryWorker })
  await button(worker, '申请借支').click()
  // An amount of zero has to be stopped by the form, before any request exists.
  await worker.getByLabel('金额').fill('0')
  await button(worker, '提交申请').click()
  await worker.getByText('请输入有效金额').first().waitFor()
  await worker.getByLabel('金额').fill('321.5')
  await worker.getByLabel('原因').fill('修三轮车')
  // The response is lost, so the request is queued and sent again.
  await loseResponse(worker, '**/factory/borrowing-requests')
  await button(worker, '提交申请').click()
  await waitForToast(worker, KEPT_OFFLINE_TEXT)
  await backOnline(worker)
  const own = worker.getByRole('article').filter({ hasText: '修三轮车' })
  await own.getByText('待审批').waitFor()
  // One card shows that sending again made no second request, and the unchanged deduction that a
  // pending request costs nothing yet.
  expect([await own.count(), await deducted()]).toEqual([1, before])

  const boss = await app.open('/factory/borrowing', { as: people.boss })
  const requestCard = boss.getByRole('article').filter({ hasText: '修三轮车' })
  await requestCard.getByRole('button', { name: '通过' }).click()
  await boss.getByText('321.50元？').waitFor()
  await button(boss, '确定').click()
  await requestCard.waitFor({ state: 'detached' })
  expect(await deducted()).toBe(before + 321.5)

  // Generating the same month twice must not deduct the 321.5 a second time.
  await app.request(people.boss, '/factory/salaries/generate', { month })
  await app.request(people.boss, '/factory/salaries/generate', { month })
  expect(await deducted()).toBe(before + 321.5)
  const { list } = await app.request<{ list: { id: number }[] }>(
    people.boss,
    `/factory/salaries?month=${month}&user_id=${user.id}`,
  )
  // The worker's card shows the advance as deducted once these salaries are approved, so the
  // reload has to come afterwards.
  await app.request(people.boss, '/salary/report/approve', { ids: list.map(({ id }) => id) })
  await worker.reload()
  await own.getByText('已从工资扣除').waitFor()
})
