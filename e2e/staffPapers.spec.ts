/*
 * Takes two kinds of paperwork through the browser: a contract that is filled in offline and then
 * signed with a photo, and a work report that passes from a worker through the boss to a manager.
 * The contract's result is read back from the service, while the report is checked on the pages of
 * the three people involved.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

interface Contract {
  id: number
  signatures: { image_url: string }[]
}

it('creates and signs a contract on the phone, with a reduced photo', async () => {
  // Filled in by `before`, since the responses arrive while the page is opening and a wait set up
  // afterwards could miss them.
  let needed: Promise<unknown> | undefined
  const page = await app.open('/factory/contracts', {
    as: people.boss,
    before: (page) => {
      const answers = ['**/DayPicker*', '**/api/factory/staff*'].map((address) =>
        page.waitForResponse(address),
      )
      // `waitForResponse` resolves before the body is complete. `finished()` waits for the rest,
      // so that going offline can't cut it off.
      needed = Promise.all(answers.map(async (response) => (await response).finished()))
    },
  })
  // The connection is lost before a person or a day has ever been chosen here.
  await needed
  await page.context().setOffline(true)
  await button(page, '新增合同').click()
  // Saving the empty form must name the missing worker and keep what follows possible.
  await button(page, '保存合同').click()
  await waitForToast(page, '请选择工人')
  await button(page, /^选择工人/).click()
  await button(page, '陈阿秀').click()
  await button(page, /^合同类型/).click()
  await button(page, '承揽').click()
  await button(page, /^开始日期/).click()
  await button(page, '确认').click()
  // The choices above had to work offline; saving the contract needs the service again.
  await page.context().setOffline(false)
  await button(page, '保存合同').click()
  await waitForToast(page, '合同创建成功')

  const contract = page.getByRole('article').filter({ hasText: '承揽' })
  // A screenshot serves as the photo. It is a PNG, so the JPEG found at the end proves that the
  // picture was converted on its way.
  const photo = await page.screenshot({ type: 'png' })
  await contract.getByRole('button', { name: '签名' }).click()
  await page.getByLabel('签名图片').setInputFiles({ name: '签名.png', mimeType: 'image/png', buffer: photo })
  await page.getByRole('dialog').locator('img').waitFor()
  await button(page, '确认上传').click()
  await waitForToast(page, '签名上传成功')
  const { list } = await app.request<{ list: Contract[] }>(people.boss, '/factory/contracts')
  const { signatures } = await app.request<Contract>(people.boss, `/factory/contracts/${list[0]!.id}`)
  expect(signatures).toHaveLength(1)
  expect(signatures[0]!.image_url).toMatch(/^data:image\/jpeg;base64,/)
})

it("shows a worker's report to the person the boss assigns it to", async () => {
  const worker = await app.open('/factory/work-reports', { as: people.factoryWorker })
  await button(worker, '提交汇报').click()
  await worker.getByLabel('汇报内容').fill('3 号台钻缺钻头')
  // Limited to the dialog, because the button that opened it has the same name.
  await worker.getByRole('dialog').getByRole('button', { name: '提交汇报' }).click()
  await waitForToast(worker, '提交成功')
  const own = worker.getByRole('article').filter({ hasText: '3 号台钻' })
  await own.getByText('待处理').waitFor()
  // The worker sees the report's state, but mustn't be able to assign it.
  expect(await own.getByRole('button', { name: '指派' }).count()).toBe(0)

  const boss = await app.open('/factory/work-reports', { as: people.boss, width: 1280 })
  await boss.getByRole('tab', { name: '全部' }).click()
  const report = boss.getByRole('article').filter({ hasText: '3 号台钻' })
  await report.getByRole('button', { name: '指派' }).click()
  await button(boss, /^接收人/).click()
  await button(boss, '吴志强').click()
  await boss.getByRole('dialog').getByRole('button', { name: '指派' }).click()
  await report.getByText('已指派').waitFor()

  const manager = await app.open('/factory/work-reports', { as: people.manager })
  await manager.getByRole('tab', { name: '待交接' }).click()
  await manager.getByText('3 号台钻缺钻头').waitFor()
})
