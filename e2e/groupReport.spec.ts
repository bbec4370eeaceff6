/*
 * Checks that a team's output is paid once when two members report the same batch, and twice when
 * it is confirmed as another one. A helper prepares a new product for the team and opens the form
 * as two members; the tests then submit the same quantity from both pages and compare what a
 * member has earned. 100 pieces at 2 yuan make 200 for one batch and 400 for two.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { backOnline, button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const GROUP_REPORT = '/factory/records/group-report'

interface Person {
  id: number
  phone: string
}

/** Opens the report form on two members' phones, for a product with a piece rate of 2 yuan. */
async function openTeam() {
  const { group_id } = await app.request<{ group_id: number }>(
    people.factoryWorker,
    '/factory/groups/leader-check',
  )
  // A new product has no earlier records, so the earnings start at 0.
  const { id: product } = await app.request<Person>(people.boss, '/factory/products', {
    name: '滑轨',
    unit: '副',
    unit_price: 2,
  })
  const productsPath = `/factory/groups/${group_id}/products`
  await app.request(people.boss, productsPath, { product_ids: [product] }, 'PUT')
  const { user } = await app.signIn(people.factoryWorker)
  const { roster } = await app.request<{ roster: Person[] }>(
    people.factoryWorker,
    `/factory/group-roster/${group_id}`,
  )
  const { list: staff } = await app.request<{ list: Person[] }>(people.boss, '/factory/staff?pageSize=100')
  // Somebody from the roster other than the signed-in member, looked up in the staff list for the
  // phone number to sign in with.
  const colleague = staff.find(({ id }) => id !== user.id && roster.some((member) => member.id === id))!
  const open = (as: string) => app.open(`/factory/group-report?product_id=${product}`, { as })
  return {
    phones: [await open(people.factoryWorker), await open(colleague.phone)] as const,
    size: roster.length,
    /** What each member has earned with the product. */
    async earnedEach() {
      const { list } = await app.request<{ list: { amount: number }[] }>(
        people.boss,
        `/factory/records?product_id=${product}&pageSize=200`,
      )
      // Each member gets a record of his own, so the sum divided by the team's size is one
      // member's pay. The page of 200 has to hold the records of both batches, or the sum falls
      // short.
      return list.reduce((sum, { amount }) => sum + amount, 0) / roster.length
    },
  }
}

async function report(page: Page, quantity: string) {
  await page.getByLabel('总数量').fill(quantity)
  await button(page, '提交集体上报').click()
}
const question = (page: Page) => page.getByRole('dialog', { name: '这是另外一批吗？' })
const success = (page: Page) => page.getByRole('dialog', { name: '集体上报成功' })

it('pays a team once when two members report the same output in the same second', async () => {
  const { phones, earnedEach } = await openTeam()
  // Filled in on both phones first, so that only the submission is left to do at the same time.
  await Promise.all(phones.map((page) => page.getByLabel('总数量').fill('100')))
  // The list of earlier reports doesn't load in time.
  for (const page of phones) await page.route(/\/api\/factory\/records\?/, (route) => route.abort())
  await Promise.all(phones.map((page) => button(page, '提交集体上报').click()))
  // Which report arrives second isn't fixed, so the phone that shows the question is taken.
  const secondPhone = await Promise.race(
    phones.map((page) =>
      question(page)
        .waitFor()
        .then(() => page),
    ),
  )
  await question(secondPhone).getByText('已为全组报过「滑轨」，每人100副').waitFor()
  await question(secondPhone).getByRole('button', { name: '是同一批' }).click()
  await question(secondPhone).waitFor({ state: 'hidden' })
  expect(await earnedEach()).toBe(200)
  // The quantity stays in the form, so submitting again raises the question once more.
  expect(await secondPhone.getByLabel('总数量').inputValue()).toBe('100')

  await button(secondPhone, '提交集体上报').click()
  await question(secondPhone).getByRole('button', { name: '是另外一批' }).click()
  await success(secondPhone).waitFor()
  expect(await earnedEach()).toBe(400)
})

it('keeps a report that was made offline until the worker decides whether it is another batch', async () => {
  const { phones, earnedEach } = await openTeam()
  const [offline, online] = phones
  await offline.route('**/api/**', (route) => route.abort())
  await report(offline, '100')
  await waitForToast(offline, KEPT_OFFLINE_TEXT)

  // The response to the colleague's report is lost. Sent again, it is still the same report.
  await loseResponse(online, `**/api${GROUP_REPORT}`)
  await report(online, '100')
  await waitForToast(online, KEPT_OFFLINE_TEXT)
  await backOnline(online)
  await waitForToast(online, '已入账')
  expect(await earnedEach()).toBe(200)

  await offline.unroute('**/api/**')
  await backOnline(offline)
  await offline.getByRole('status').filter({ hasText: '冲突待确认' }).click()
  await offline.getByText('是另外一批请点重试，是同一批请丢弃').waitFor()
  // A report in conflict must be decided on its own, so retrying all at once isn't offered.
  expect(await button(offline, '全部重试').count()).toBe(0)
  expect(await earnedEach()).toBe(200)
  // Retrying means that it is another batch, and adds the second 200.
  await button(offline, '重试').click()
  await offline.getByText('暂无未入账单据').waitFor()
  expect(await earnedEach()).toBe(400)
})
