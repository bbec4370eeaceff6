/*
 * End-to-end tests of the boss's bookkeeping: a transfer between accounts, an expense typed on a
 * keypad, and typing ahead while an entry is still being submitted. The first two tests read
 * balances, budgets or the overview over the API before acting and then assert differences, so
 * they don't depend on fixed totals. The connection fails in two ways, by a lost response or by an
 * offline browser context, and either way an entry has to count exactly once.
 */
import { expect, it } from 'vitest'
import { yuanText } from '../src/core/format/money'
import type { BookkeepingAccount, BookkeepingBudget, BookkeepingSummary } from '../src/core/model/books/cash'
import {
  backOnline,
  button,
  KEPT_OFFLINE_TEXT,
  loseResponse,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

const app = useApp()

const read = <T>(path: string) => app.request<T>(people.boss, `/bookkeeping/${path}`)
/**
 * Keys the balances by account name, so two accounts of the same name would collapse into the
 * later one. Number() lets the tests add and subtract the amounts.
 */
const balances = async () =>
  Object.fromEntries(
    (await read<BookkeepingAccount[]>('accounts')).map(({ name, current_balance }) => [
      name,
      Number(current_balance),
    ]),
  )

it('transfers money once when the response is lost, and confirms it', async () => {
  const before = await balances()
  const page = await app.open('/factory/bookkeeping/accounts', { as: people.boss })
  async function openTransfer() {
    await button(page, /^工行对公卡/).click()
    await button(page, '转账').click()
    await button(page, /^转入账户/).click()
    await button(page, /^现金 ·/).click()
  }
  await openTransfer()
  const sheet = page.getByRole('dialog', { name: '账户转账' })
  // An amount above the balance is refused in the sheet itself, which stays open and then takes
  // the valid 1000.
  await sheet.getByLabel('转账金额').fill('1000000')
  await sheet.getByRole('button', { name: '确认转账' }).click()
  await sheet.locator('[data-faulty="金额需大于0且不超过转出余额"]').waitFor()
  await sheet.getByLabel('转账金额').fill('1000')
  await loseResponse(page, '**/api/bookkeeping/accounts/transfer')
  await sheet.getByRole('button', { name: '确认转账' }).click()
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await backOnline(page)
  // Waiting for the new cash balance on the page comes before the balances are read. Booking twice
  // would move 2000 instead of 1000, and the comparison also covers accounts that must not change.
  await button(page, new RegExp(`^现金.*${yuanText(before.现金! + 1000)}`)).waitFor()
  expect(await balances()).toEqual({
    ...before,
    现金: before.现金! + 1000,
    工行对公卡: before.工行对公卡! - 1000,
  })

  // Money of a transfer that waits to be uploaded can't be transferred again.
  await page.context().setOffline(true)
  await openTransfer()
  // This is exactly what the first transfer left: from 5000 at the start, the remaining 4000 goes
  // out and the sheet closes although the page is offline. When reopened it must offer 0.00 and
  // refuse even 1.
  await sheet.getByLabel('转账金额').fill(String(before.工行对公卡! - 1000))
  await sheet.getByRole('button', { name: '确认转账' }).click()
  await sheet.waitFor({ state: 'hidden' })
  await openTransfer()
  await sheet.getByText('可转 ¥0.00元').waitFor()
  await sheet.getByLabel('转账金额').fill('1')
  await sheet.getByRole('button', { name: '确认转账' }).click()
  await sheet.locator('[data-faulty="金额需大于0且不超过转出余额"]').waitFor()
})

it('counts an expense once in account, budget and overview, also when entered offline', async () => {
  // Throws if no budget has this category, so the test data needs one for 餐饮.
  const spentOn = async (name: string) =>
    Number(
      (await read<BookkeepingBudget[]>('budgets')).find(({ category_name }) => category_name === name)!.spent,
    )
  const [balancesBefore, mealsBefore, month] = [
    await balances(),
    await spentOn('餐饮'),
    await read<BookkeepingSummary>('overview'),
  ]
  const page = await app.open('/factory/bookkeeping', { as: people.boss })
  const type = async (...keys: string[]) => {
    for (const key of keys) await button(page, key).click()
  }
  await button(page, /^账户：现金/).waitFor()
  await type('完成')
  await waitForToast(page, '请输入金额')
  // The refusal for a missing category keeps the typed sum of 50 + 30, so choosing 餐饮 and pressing
  // 完成 again books 80.
  await type('5', '0', '加', '3', '0', '完成')
  await waitForToast(page, '请选择分类')
  await type('餐饮', '完成')
  await waitForToast(page, '记账成功')
  await button(
    page,
    new RegExp(`^账户：现金 · ¥${yuanText(balancesBefore.现金! - 80).slice(1, -1)}`),
  ).waitFor()

  await page.context().setOffline(true)
  // The category isn't tapped again. The budget check below therefore also shows that 餐饮 was still
  // chosen for these 2.5.
  await type('2', '小数点', '5', '完成')
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await page.context().setOffline(false)
  // The upload runs in the background after reconnecting, so the balance is polled until 80 + 2.5
  // have left the account. The budget can then be read once.
  await expect.poll(async () => (await balances()).现金).toBeCloseTo(balancesBefore.现金! - 82.5, 6)
  expect(await spentOn('餐饮')).toBeCloseTo(mealsBefore + 82.5, 6)

  await page.goto(`${app.url}/factory/bookkeeping/overview`)
  const spent = yuanText(Number(month.expense) + 82.5)
  await page.getByRole('region', { name: '本月收支' }).getByText(spent).waitFor()
})

it('keeps the next amount while the previous one is being submitted', async () => {
  const page = await app.open('/factory/bookkeeping', { as: people.boss })
  const type = async (...keys: string[]) => {
    for (const key of keys) await button(page, key).click()
  }
  let release = () => {}
  // The executor runs at once, so release already resolves this promise when the route is set.
  // Until it is called, the write request hangs.
  const released = new Promise<void>((resolve) => (release = resolve))
  await page.route(writeUrlPattern('/bookkeeping/transactions'), (route) =>
    released.then(() => route.continue()),
  )
  await button(page, /^账户：现金/).waitFor()
  // The 12 is typed while the 50 is still being submitted. After the success 34 must be appended
  // to it, giving 1,234; if the success cleared the display, only 34 would be left.
  await type('5', '0', '餐饮', '完成', '1', '2')
  release()
  await waitForToast(page, '记账成功')
  await type('3', '4')
  await page.getByText('¥1,234', { exact: true }).waitFor()
})
