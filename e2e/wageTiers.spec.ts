/*
 * Tests the pricing tab of the salary center against changes that the open page doesn't know of:
 * members added elsewhere, a lost response, a wage raised meanwhile. The pattern is to load the
 * page, change or read the data through the API, act on the page, and then compare what the server
 * holds. Tiers are looked up by name, and their members and prices are fetched on each call, so a
 * test can compare the states before and after.
 */
import { expect, it } from 'vitest'
import { button, KEPT_OFFLINE_TEXT, loseResponse, people, waitForToast, useApp } from './support'

const app = useApp()

interface Tier {
  id: number
  factory_id: number
  tier_name: string
}
type List<T> = { list: T[] }

/**
 * Finds a tier by its name and builds the API path from its factory and its own id. An unknown
 * name throws here, at the destructuring. The returned functions send a new request on each call,
 * so a result kept in a variable stays as it was at that time.
 */
async function tierNamed(name: string) {
  const { list } = await app.request<List<Tier>>(people.boss, '/factory/salary-tiers')
  const { id, factory_id } = list.find(({ tier_name }) => tier_name === name)!
  const path = `/factory/${factory_id}/salary-tiers/${id}`
  return {
    path,
    people: async () => (await app.request<List<{ name: string }>>(people.boss, `${path}/employees`)).list,
    prices: async () => (await app.request<List<{ unit_price: number }>>(people.boss, `${path}/prices`)).list,
  }
}

it('keeps people in a tier who were added elsewhere while the page was open', async () => {
  const tier = await tierNamed('普工')
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss, width: 1280 })
  await button(page, /^普工/).click()
  await page.getByText('普工 · 工价矩阵').waitFor()
  await page.getByText(/^已绑定员工/).click()
  const before = await tier.people()

  // Meanwhile, another person is added to the tier elsewhere.
  const all = await app.request<List<{ id: number; name: string }>>(people.boss, '/factory/staff/employees')
  // Two employees outside the tier: the first is added through the API, the second on the page.
  // People are matched by name, so two employees with the same name would be confused.
  const [first, second] = all.list.filter(({ name }) => !before.some((each) => each.name === name))
  const ids = all.list.filter(({ name }) => before.some((each) => each.name === name)).map(({ id }) => id)
  // The ids of the current members are sent along with the new one, so this request is right
  // whether the server adds to the list or replaces it.
  await app.request(people.boss, `${tier.path}/bind-employees`, { user_ids: [...ids, first!.id] })

  await button(page, '绑定员工').click()
  await page.getByRole('checkbox', { name: second!.name }).check()
  // The 1 counts only the person just ticked, not those already in the tier.
  await button(page, '绑定 (1)').click()
  await waitForToast(page, '绑定成功')
  const names = (await tier.people()).map(({ name }) => name)
  // Sorted on both sides, because only the membership matters. If the page sent the list it had
  // loaded earlier, the first person would be missing here.
  expect(names.sort()).toEqual([...before.map(({ name }) => name), first!.name, second!.name].sort())

  await button(page, `移除${second!.name}`).click()
  await page.getByRole('dialog', { name: '取消绑定' }).getByRole('button', { name: '确定' }).click()
  await button(page, `移除${second!.name}`).waitFor({ state: 'detached' })
  // The second person is gone again, while the first, added elsewhere, remains.
  expect(await tier.people()).toHaveLength(before.length + 1)
})

it('raises prices once when the response is lost and the button is pressed again', async () => {
  const tier = await tierNamed('学徒')
  const before = await tier.prices()
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss })
  await loseResponse(page, '**/batch-adjust')
  const adjust = async () => {
    await button(page, '批量操作').click()
    await page.getByLabel('调整倍率').fill('1.1')
    await button(page, '确定').click()
  }
  await adjust()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await button(page, '批量操作').click()
  // Opening the dialog again has to show that the last adjustment is still unsettled, instead of
  // offering a fresh one that would raise the prices further.
  await page.getByText(/上一次调价还没有入账/).waitFor()
  // Expects a single raise by 1.1, rounded to four decimals: 0.0333 × 11000 is 366.3, which rounds
  // to 366 and gives 0.0366. A second raise would multiply by about 1.21. Multiplying by whole
  // numbers before the rounding keeps decimal fractions like 1.1 out of the calculation.
  const scaled = before.map(({ unit_price }) => Math.round(unit_price * 11_000) / 10_000)
  expect((await tier.prices()).map(({ unit_price }) => unit_price)).toEqual(scaled)
})

it('rejects a duplicate tier name in the form, and blocks nothing once discarded', async () => {
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss })
  await button(page, '新增等级').click()
  await page.getByLabel('等级名称').fill('普工')
  await button(page, '确定').click()
  await waitForToast(page, '已有同名档位')
  const form = page.getByRole('dialog', { name: '新增等级' })
  await form.getByRole('button', { name: '关闭' }).click()
  // Closing the form with typed content asks first, and the form disappears only after this
  // confirmation.
  await button(page, '放弃').click()
  await form.waitFor({ state: 'detached' })
  // The rejected tier must not stay behind among the entries that wait to be uploaded.
  await page.goto(`${app.url}/factory/outbox-pending`)
  await page.getByText('暂无未入账单据').waitFor()
})

it('keeps a wage raised elsewhere, though an open page still shows the old one', async () => {
  interface Paid {
    id: number
    name: string
    daily_salary: number
    monthly_salary: number | null
  }
  const { list: tiers } = await app.request<List<Tier>>(people.boss, '/factory/salary-tiers')
  const path = `/factory/${tiers[0]!.factory_id}/fixed-salary-employees`
  const paid = async () => (await app.request<List<Paid>>(people.boss, path)).list
  // Picks someone with a daily wage above zero, since null and 0 are both falsy.
  const { id, name } = (await paid()).find(({ daily_salary }) => daily_salary)!
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss })
  await page.getByText(/固定薪资员工/).click()
  // The old wage has to be on the page before the API changes it, or the page would load the new
  // one and there would be no conflict.
  await page.getByLabel(`${name}日薪`).waitFor()
  await app.request(people.boss, `${path}/${id}`, { daily_salary: 260 }, 'PUT')

  // Moving the focus through the old wage changes nothing.
  await page.getByLabel(`${name}日薪`).focus()
  await page.getByLabel(`${name}月薪`).focus()
  const wagesNow = async () => (await paid()).find((person) => person.id === id)
  expect(await wagesNow()).toMatchObject({ daily_salary: 260 })

  await page.getByLabel(`${name}月薪`).fill('5000')
  await page.getByLabel(`${name}月薪`).blur()
  // The first attempt is refused and names the new wage of 260, so the user decides knowing of it.
  // The same input is accepted the second time.
  await waitForToast(page, `没有保存：${name}的工资刚被别人改成日薪 ¥260.00`)

  // A wage typed in another field replaces it, as the page explains before saving.
  await page.getByLabel(`${name}月薪`).fill('5000')
  await page.getByText(/从今天起每月 ¥5,000.00.*不再按日薪/).waitFor()
  await page.getByLabel(`${name}月薪`).blur()
  // Leaving the field starts the saving without waiting for it, so the server is asked repeatedly
  // until the wage has changed.
  await expect.poll(wagesNow).toMatchObject({ daily_salary: null, monthly_salary: 5000 })
})

it('offers to correct the days before a time wage ended, though the employee is no longer listed', async () => {
  const page = await app.open('/factory/salary-center?tab=pricing', { as: people.boss })
  await page.getByText(/固定薪资员工/).click()
  // A 0 beside the monthly salary doesn't end it.
  const [salary, dailyWage] = [page.getByLabel('吴志强月薪'), page.getByLabel('吴志强日薪')]
  await dailyWage.fill('0')
  await dailyWage.blur()
  // The page empties the field some time after the blur, hence the polling.
  await expect.poll(() => dailyWage.inputValue()).toBe('')
  expect(await salary.inputValue()).toBe('8500')

  // Unlike the 0 above, clearing the monthly salary itself ends the time wage, and the employee's
  // row leaves the list.
  await salary.fill('')
  await salary.blur()
  await salary.waitFor({ state: 'detached' })
  // The offer has to remain reachable although the fields are gone. It names the salary that still
  // applies to the earlier days.
  await page.getByText(/^吴志强：.*仍按月薪 ¥8,500\.00$/).waitFor()
  await button(page, /^改为计件（少 ¥/).click()
  await waitForToast(page, '已更正')
})
