/*
 * Plays several members of family and travel groups, each in their own page or through the API,
 * and checks that everyone sees just what the others share. Expected earnings come from each
 * member's own bookkeeping, read as that member, so they follow the test data. The family tests
 * look at last month, and descend from the family to a month, a member and a day. Groups and
 * visibility settings are stored, so the order of steps within a test matters.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { monthAfter, monthOf, yearAndMonth } from '../src/core/format/dates'
import { formatMoney } from '../src/core/format/money'
import type { BookkeepingStats } from '../src/core/model/bookkeeping'
import { button, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()
const lastMonth = monthAfter(monthOf(), -1)
const { year, month } = yearAndMonth(lastMonth)

async function openMonth(page: Page) {
  await page.getByText(/^\d+年$/).waitFor()
  // In January, last month is December of the previous year, which is not in the year shown first.
  if (year !== yearAndMonth(monthOf()).year) await button(page, '上一年').click()
  await button(page, new RegExp(`^${year}年${month}月 `)).click()
  await page.getByText('成员总账（每人赚/花/剩）').waitFor()
}
/**
 * Matches only the start of the name, because the rest of the row's text holds the amounts that
 * the tests read.
 */
const row = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) })
/**
 * Builds the text expected in a member's row. The `!` makes the test throw if the statistics come
 * without a breakdown.
 */
const earnedBy = async (phone: string) => {
  const { breakdown } = await app.request<BookkeepingStats>(phone, `/bookkeeping/stats?month=${lastMonth}`)
  return `赚${formatMoney(breakdown!.total)}`
}

it('lets two people create a family group, and shows each what the other shares', async () => {
  const founder = await app.open('/family', { as: people.finance })
  await founder.getByLabel('组名').fill('小金库')
  await founder.getByRole('tab', { name: '家庭组' }).click()
  // The group is created, but the response is lost. The founder presses again, unless the page has reloaded the
  // group by then.
  await loseResponse(founder, '**/api/family/groups')
  await button(founder, '建组').click()
  await waitForToast(founder, '网络错误，请检查网络后重试')
  // A key press doesn't wait for an element, so this works whether the form is still there or has
  // already given way to the group. A click would wait for a button that might be gone.
  await founder.keyboard.press('Enter')
  await founder.getByRole('heading', { name: '小金库' }).waitFor()
  const { groups } = await app.request<{ groups: unknown[] }>(people.finance, '/family/my-groups')
  // The second press must not have created a second group.
  expect(groups).toHaveLength(1)
  await button(founder, '改名').click()
  await button(founder, '生成邀请码').click()
  const code = (await founder.getByText(/^[0-9a-f]{64}$/).textContent())!

  const member = await app.open('/family', { as: people.manager })
  // Seven characters of the 64 are a wrong code, which must be marked at the field and must not
  // prevent a second try with the full one.
  await member.getByLabel('邀请码').fill(code.slice(0, 7))
  await button(member, '同意进组').click()
  await member.locator('[data-faulty="邀请码不正确"]').waitFor()
  await member.getByLabel('邀请码').fill(code)
  await button(member, '同意进组').click()
  await openMonth(member)
  const earned = await earnedBy(people.finance)
  expect(await row(member, '郑敏').textContent()).toContain(earned)
  await row(member, '郑敏').click()
  // A new member shares totals but no single entries until they choose to, as the next steps do.
  await member.getByText('该成员仅开放汇总，明细未放开').waitFor()
  // In HarmonyOS, a failing share panel throws an error. The reminder is copied all the same.
  await member.evaluate(() =>
    Object.assign(window, { KvrHarmonyBridge: { shareText: () => ({ ok: false }) } }),
  )
  await button(member, '提醒TA开放明细').click()
  await waitForToast(member, '提醒的话已复制')

  await founder.getByLabel('明细互看').click()
  // The new state is awaited in the founder's window before the other member looks again, so that
  // the change has been made by then.
  await founder.getByText('工资可见 · 支出可见 · 明细互看').waitFor()
  await member.goBack()
  await row(member, '郑敏').click()
  await button(member, new RegExp(`^${lastMonth}-`))
    .first()
    .click()
  await member.getByText('工资', { exact: true }).first().waitFor()

  await founder.getByLabel('工资进组可见').click()
  await founder.getByText('工资隐藏 · 支出可见 · 明细互看').waitFor()
  await member.reload()
  await openMonth(member)
  expect(await row(member, '郑敏').textContent()).toContain('工资已隐藏')
  await member.getByText('1 位成员隐藏了工资或支出，合计只含看得到的部分').waitFor()
  await row(member, '郑敏').click()
  // Although entries are still shared, none is listed: hidden wages must not come back through the
  // daily list.
  await member.getByText('本月还没有流水').waitFor()

  await button(founder, '退出一键').click()
  await button(founder, '确认退出').click()
  await founder.getByText('还没有家庭组，建一个吧').waitFor()
  // Going back shows the family's current members.
  await member.goBack()
  await row(member, '郑敏').waitFor({ state: 'detached' })
  // A list that is empty or still loading would also lack the member who left, so the remaining
  // one has to be there.
  await row(member, '吴志强').waitFor()
})

it("shows in a family of three only what each shares, and never one member's days under another name", async () => {
  const page = await app.open('/family', { as: people.inspector })
  await openMonth(page)
  for (const [name, phone] of Object.entries({ 林小满: people.worker, 陈阿秀: people.factoryWorker }))
    expect(await row(page, name).textContent()).toContain(await earnedBy(phone))
  // This member's days are loaded first on purpose. The next one is then opened in the same page,
  // where leftover days would show up under the wrong name.
  await row(page, '陈阿秀').click()
  await button(page, new RegExp(`^${lastMonth}-`))
    .first()
    .waitFor()
  await page.goBack()
  await row(page, '林小满').click()
  await page.getByText('该成员仅开放汇总，明细未放开').waitFor()
  // The other member opens the details through the API while this page stays open, so going back
  // and in again must fetch them anew.
  await app.request(people.worker, '/family/members/visibility', await opened(), 'PATCH')
  await page.goBack()
  await row(page, '林小满').click()
  await button(page, `${lastMonth}-03 查看`).click()
  await page.getByText('房租').waitFor()
  // The rent entry is awaited first, so the absence is checked on a loaded day and not on an empty
  // one.
  expect(await page.getByRole('region', { name: '当日流水' }).textContent()).not.toContain('拉丝')

  // He hides his own days from the others, but still sees them himself.
  await page.goBack()
  await page.getByRole('heading', { name: '林小满 · 成员总账' }).waitFor()
  await page.goBack()
  await row(page, '孙立').click()
  await page.getByText('家人只看得到你的汇总').waitFor()
  await button(page, new RegExp(`^${lastMonth}-`))
    .first()
    .waitFor()
  await page.goBack()
  await row(page, '林小满').click()
  await button(page, `${lastMonth}-03 查看`).click()

  // "Back" leads up one level at a time, and only leaves the page from the top.
  for (const title of ['林小满 · 成员总账', `${year}年${month}月 · 月总账`, '家庭总账本']) {
    await page.goBack()
    await page.getByRole('heading', { name: title }).waitFor()
  }
})

/**
 * Builds the request that opens a member's details. It takes the first group listed, so the family
 * group has to come first for this account, to which the next test adds travel groups.
 */
async function opened() {
  const { groups } = await app.request<{ groups: { id: number }[] }>(people.worker, '/family/my-groups')
  return { groupId: groups[0]!.id, detail_visible: 1 }
}

it('shares an expense with the latest travel group only if the user chooses to', async () => {
  const found = (name: string) => app.request(people.worker, '/family/groups', { tier: 'event_free', name })
  // The order matters: the group created last is the one that the form offers.
  await found('三亚行')
  await found('云南行')
  const page = await app.open('/bookkeeping', { as: people.worker })
  const spend = async (yuan: string, isShared: boolean) => {
    await button(page, '记一笔').click()
    await page.getByLabel('金额').fill(yuan)
    await button(page, '餐饮').click()
    const journey = page.getByRole('switch', { name: '算进「云南行」' })
    await journey.waitFor()
    // Checked for both expenses, so having shared the first one must not preselect the switch for
    // the second.
    expect(await journey.isChecked()).toBe(false)
    if (isShared) await journey.click()
    await button(page, '确认记支出').click()
    await waitForToast(page, '支出已记录')
    // Waits until the form has closed, so the next call doesn't fill in the old one.
    await journey.waitFor({ state: 'detached' })
  }
  await spend('88', true)
  await spend('12', false)

  await page.goto(`${app.url}/family`)
  const spentOn = async (journey: string, yuan: string) => {
    await page.getByText(journey, { exact: true }).first().click()
    await page.getByRole('heading', { name: journey }).waitFor()
    await page
      .getByText(`花${formatMoney(yuan)}`)
      .first()
      .waitFor()
  }
  // Only the shared expense counts: 88, not 88 + 12 = 100. The older group gets nothing.
  await spentOn('云南行', '88')
  await spentOn('三亚行', '0')
})
