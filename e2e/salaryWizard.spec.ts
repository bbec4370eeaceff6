/*
 * Walks through the wage wizard from products, tiers and prices to the assignment of people, and
 * checks the result through the service. `choose` picks the cards of the first two steps, and
 * `tiersOf` reduces the tiers to rows that can be compared before and after. The first test starts
 * with a new factory and fills in everything. The others use existing products and tiers, and look
 * at what happens when the connection fails or someone else changes a tier meanwhile.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { button, KEPT_OFFLINE_TEXT, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()

interface Tier {
  id: number
  tier_name: string
  employee_count: number
  pricing_coverage: number
}
interface Person {
  id: number
  name: string
  tier_id: number | null
}
/**
 * Leaves out the ids, so that a test can write the expected rows by hand: name, number of people,
 * and share of products with a price.
 */
const tiersOf = async (boss: string) =>
  (await app.request<{ list: Tier[] }>(boss, '/salary-rate/tiers')).list.map(
    ({ tier_name, employee_count, pricing_coverage }) => [tier_name, employee_count, pricing_coverage],
  )

/**
 * Waits for the last card needed before the first click, because the cards may still be loading.
 * With fewer than `count` cards the test fails here. Picked cards keep their name, so the
 * positions don't shift during the loop.
 */
const choose = async (page: Page, what: '选择产品' | '选择档位', count: number) => {
  const cards = button(page, what)
  await cards.nth(count - 1).waitFor()
  for (let place = 0; place < count; place++) await cards.nth(place).click()
}

it('sets up all wages of a new factory at once, and keeps saved steps after closing the page', async () => {
  const boss = people.worker
  await app.request(boss, '/factory/create', { factory_name: '新开五金厂' })
  for (let number = 1; number <= 8; number++)
    await app.request(boss, '/factory/staff', { name: `员工${number}`, phone: `1370000000${number}` })

  let page = await app.open('/factory/salary-wizard', { as: boss })
  await button(page, '下一步').click()
  await waitForToast(page, '请选择至少一个产品')
  await button(page, '选择组装生产模板').click()
  // Waits for the third product of the template. With the seven added below there are ten.
  await button(page, '选择产品').nth(2).waitFor()
  for (const name of ['轴套', '法兰', '角码', '合页', '拉手', '滑轨', '插销']) {
    await button(page, '新增产品').click()
    await page.getByLabel('产品名称').fill(name)
    await button(page, '确认添加').click()
    // The next round would otherwise meet the dialog that is still closing.
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  await button(page, '下一步').click()
  const preset = button(page, '一键填入常见等级（大师傅/普工/学徒）')
  await preset.click()
  await button(page, '选择档位').nth(2).waitFor()
  // Pressing the preset again must not create the tiers twice. Ten products in three tiers give
  // the 30 price fields expected below; doubled tiers would give more.
  await preset.click()
  await button(page, '下一步').click()
  await page.getByRole('tab', { name: '表格' }).click()
  // Takes the page as a parameter because `page` is replaced by a new one later in the test.
  const pricesOn = (page: Page) => page.getByRole('table').getByRole('textbox')
  const prices = pricesOn(page)
  await expect.poll(() => prices.count()).toBe(30)
  // Gives each field a different price, from 0.001 to 0.03, so that a price saved in the wrong
  // place would be noticed.
  for (let place = 0; place < 30; place++) await prices.nth(place).fill(String((place + 1) / 1000))
  // The fifth field held 0.005. A comma must be refused rather than read as some other number.
  await prices.nth(4).fill('0,5')
  await button(page, '下一步').click()
  await waitForToast(page, '的工价须为数字')
  await prices.nth(4).fill('0.005')
  await button(page, '下一步').click()
  await page.getByText('成本快照').waitFor()
  await page.close()

  // A new page at another width has none of the entries in memory, so the prices it shows must
  // come from what was saved.
  page = await app.open('/factory/salary-wizard', { as: boss, width: 1280 })
  await choose(page, '选择产品', 10)
  await button(page, '下一步').click()
  await choose(page, '选择档位', 3)
  await button(page, '下一步').click()
  await page.getByRole('tab', { name: '表格' }).click()
  // The last field is number 30, and 30 / 1000 is written as 0.03.
  await expect.poll(() => pricesOn(page).last().inputValue()).toBe('0.03')
  await button(page, '下一步').click()
  const choices = page.getByRole('combobox', { name: /^员工\d的档位$/ })
  await choices.nth(7).waitFor()
  // Skips option 0 and deals out the next three in turn. Of eight people, places 0, 3 and 6 get
  // the first tier, 1, 4 and 7 the second, and 2 and 5 the third, which makes the counts 3, 3 and
  // 2 below.
  for (let place = 0; place < 8; place++) await choices.nth(place).selectOption({ index: 1 + (place % 3) })
  await button(page, '批量绑定').click()
  await waitForToast(page, '已绑定 8 名员工')
  await page.waitForURL('**/factory/salary-center?tab=pricing')
  expect((await tiersOf(boss)).sort()).toEqual([
    ['大师傅', 2, 100],
    ['学徒', 3, 100],
    ['普工', 3, 100],
  ])
})

it('applies a change of tier as soon as the connection is back', async () => {
  const before = await tiersOf(people.boss)
  const page = await app.open('/factory/salary-wizard', { as: people.boss })
  await choose(page, '选择产品', 1)
  await button(page, '下一步').click()
  await choose(page, '选择档位', 2)
  // The previous step keeps its selection.
  await page.goBack()
  // Going back changes the page without a reload. The test may only move on once the product is
  // shown as still selected.
  await page.getByRole('button', { name: '选择产品', pressed: true }).waitFor()
  await button(page, '下一步').click()
  // The tiers are still selected as well, so this step needs no new choice.
  await button(page, '下一步').click()
  await page.getByText('保存当前定价').waitFor()
  await button(page, '下一步').click()
  const tierField = page.getByRole('combobox', { name: '李桂兰的档位' })
  await tierField.selectOption('学徒')
  // Only the assignment fails, so the page itself keeps working while the change has to wait.
  await page.route(writeUrlPattern('/factory/*/salary-tiers/*/bind-employees'), (route) => route.abort())
  await button(page, '完成').click()
  await page.getByRole('dialog').getByRole('button', { name: '批量绑定' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  // The page has promised to keep the change, but the service must not have it yet.
  expect(await tiersOf(people.boss)).toEqual(before)

  // Has to come before the reload, or the waiting change would fail again.
  await page.unroute(writeUrlPattern('/factory/*/salary-tiers/*/bind-employees'))
  await page.reload()
  // One person moves from 普工 to 学徒, and the share of priced products stays as it was. `Number` is
  // needed because the rows mix text and numbers in their type.
  const after = before.map(([name, count, coverage]) => [
    name,
    Number(count) + (name === '学徒' ? 1 : name === '普工' ? -1 : 0),
    coverage,
  ])
  // Nobody presses a button after the reload, so the test can only wait for the change to arrive.
  await expect.poll(() => tiersOf(people.boss)).toEqual(after)
})

it("doesn't move a person who was put into a tier while the wizard was open", async () => {
  const page = await app.open('/factory/salary-wizard', { as: people.boss })
  await choose(page, '选择产品', 1)
  await button(page, '下一步').click()
  await choose(page, '选择档位', 2)
  await button(page, '下一步').click()
  await page.getByText('保存当前定价').waitFor()
  await button(page, '下一步').click()
  const choices = page.getByRole('combobox', { name: /的档位$/ })
  await choices.first().waitFor()

  const { list: tiers } = await app.request<{ list: Tier[] }>(people.boss, '/salary-rate/tiers')
  const { id: tier_id } = tiers.find(({ tier_name }) => tier_name === '学徒')!
  const { list: staff } = await app.request<{ list: Person[] }>(people.boss, '/factory/staff/employees')
  // Needs two people who have a tier other than the target. People without a tier are left out,
  // since they couldn't be moved back to an old one.
  const [movedElsewhere, movedHere] = staff.filter((person) => person.tier_id && person.tier_id !== tier_id)
  // Happens after the page has loaded its people, so the page still shows the old tier of this
  // person.
  await app.request(people.boss, '/salary-rate/bindings', { user_id: movedElsewhere!.id, tier_id })

  await page.getByRole('combobox', { name: `${movedHere!.name}的档位` }).selectOption('学徒')
  // Without a connection, the page only has its old list of people.
  await page.route('**/salary-tiers/*/employees', (route) => route.abort())
  // Saving from the old list could undo the move made elsewhere. The page has to report the error
  // instead and stay open for another try.
  await button(page, '批量绑定').click()
  await waitForToast(page, '网络错误')
  await page.unroute('**/salary-tiers/*/employees')
  await button(page, '批量绑定').click()
  await page.waitForURL('**/factory/salary-center?tab=pricing')
  const after = await app.request<{ list: Person[] }>(people.boss, '/factory/staff/employees')
  const tierOf = (person?: Person) => after.list.find(({ id }) => id === person!.id)!.tier_id
  // The first person was moved by the request, the second by the page. If the page had sent all
  // its old choices, the first would be back in the former tier.
  expect([tierOf(movedElsewhere), tierOf(movedHere)]).toEqual([tier_id, tier_id])
})
