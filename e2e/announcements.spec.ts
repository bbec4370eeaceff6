/*
 * Follows an announcement for one team from the boss who posts it to a member who reads it and an
 * outsider who must not see it. The three people have separate pages of the same app, and the
 * order matters: the outsider looks after the announcement is known to exist. At the end, the
 * service is asked how many have read it.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()
const otherTeam = '13900000110'

it("shows a team's announcement to its members only", async () => {
  const boss = await app.open('/factory/announce', { as: people.boss, width: 1280 })
  await button(boss, '发布新公告').click()
  const sheet = boss.getByRole('dialog', { name: '发布公告' })
  await sheet.getByLabel('标题').fill('明早停电')
  await sheet.getByLabel('内容').fill('六点到八点停电，八点半到岗。')
  await sheet.getByRole('tab', { name: '指定班组' }).click()
  await sheet.getByRole('checkbox', { name: '冲压一组' }).check()
  await button(boss, '发布公告').click()
  await waitForToast(boss, '公告发布成功')
  await boss.getByRole('button', { name: /^明早停电.*冲压一组/ }).waitFor()

  const worker = await app.open('/factory/announce', { as: people.factoryWorker })
  expect(await button(worker, '发布新公告').count()).toBe(0)
  await worker.getByRole('button', { name: /^明早停电/ }).click()
  await worker.getByText('六点到八点停电，八点半到岗。').waitFor()

  const outsider = await app.open('/factory/announce', { as: otherTeam })
  // Waits for an announcement the outsider may see, so that the count of 0 below comes from a
  // loaded list.
  await outsider.getByRole('button', { name: /^高温天气作息调整/ }).waitFor()
  expect(await outsider.getByText('明早停电').count()).toBe(0)

  // Polls, because the read may be recorded after the text appears. Until the announcement is
  // found, the value is undefined and polling goes on. Just the worker opened it, hence 1.
  await expect
    .poll(async () => {
      const { list } = await app.request<{ list: { title: string; read_count: number }[] }>(
        people.boss,
        '/factory/announce',
      )
      return list.find(({ title }) => title === '明早停电')?.read_count
    })
    .toBe(1)
})
