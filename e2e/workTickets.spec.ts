/*
 * Follows tickets at a phone's and a desktop's width: a worker's reports become tickets in one
 * batch, one ticket is marked as printed by itself, and the rest are printed together. The filters
 * for unprinted and printed tickets then show where each step has moved them.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

it.each([390, 1280])(
  "creates tickets for a day's reports, and marks them as printed, at %i px",
  async (width) => {
    const { list } = await app.request<{ list: { id: number }[] }>(people.boss, '/worker/products')
    for (const quantity of [5, 6])
      await app.request(people.factoryWorker, '/factory/records', { product_id: list[0]!.id, quantity })
    const page = await app.open('/factory/ticket-print', { as: people.boss, width })
    await page.getByText('暂无工票').waitFor()
    await button(page, '批量生成').click()
    await page.getByRole('dialog', { name: '批量生成工票' }).getByRole('button', { name: '确定' }).click()
    await page.getByText(/^已生成 \d+ 张工票$/).waitFor()

    const ticket = page.getByRole('article').first()
    const name = (await ticket.getAttribute('aria-label'))!
    // Holds on to this ticket by its label, because `ticket` means whichever article comes first
    // when it is used, which is another one once the list changes.
    const same = page.getByRole('article', { name })
    await ticket.getByRole('button', { name: '标记打印' }).click()
    await waitForToast(page, '已标记打印')
    await button(page, '未打印').click()
    await same.waitFor({ state: 'detached' })
    await page.getByRole('checkbox', { name: '全选' }).check()
    // Counted after the single ticket has left the list, as the button and the message must both
    // name this number.
    const count = await page.getByRole('checkbox', { name: /^选择 GP/ }).count()
    await button(page, `批量打印 (${count})`).click()
    await waitForToast(page, `已打印 ${count} 张`)

    await button(page, '已打印').click()
    await same.waitFor()
    expect(await button(page, '标记打印').count()).toBe(0)
    expect(await button(page, '批量打印 (0)').isDisabled()).toBe(true)
  },
)
