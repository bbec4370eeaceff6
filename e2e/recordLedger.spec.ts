/*
 * Tests a worker's records from entry to export. Expected values come from the API, read before or
 * after the steps in the page, so most checks compare differences or list lengths instead of fixed
 * totals. Several tests intercept requests for records to delay, replace or lose them. Waits for
 * downloads and responses are started before the step that causes them, because an event that has
 * already passed isn't seen.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import readExcelFile from 'read-excel-file/node'
import { expect, it } from 'vitest'
import { monthAfter, monthOf, monthText } from '../src/core/format/dates'
import { yuanText } from '../src/core/format/money'
import {
  backOnline,
  button,
  waitForClosedOverlay,
  enterOvertime,
  KEPT_OFFLINE_TEXT,
  people,
  waitForToast,
  useApp,
  writeUrlPattern,
} from './support'

const app = useApp()
/**
 * The amount arrives as text and is converted, so that the tests can calculate with it.
 */
const monthWage = async () =>
  Number((await app.request<{ month_amount: string }>(people.worker, '/independent/stats')).month_amount)

/** Collects all texts that are drawn on canvases from now on. */
async function watchPainting(page: Page): Promise<() => Promise<string[]>> {
  // Keeps a handle to the array in the page instead of a copy, so each later read includes what
  // was drawn since. Loading a new page would lose it.
  const painted = await page.evaluateHandle(() => {
    const texts: string[] = []
    const { fillText } = CanvasRenderingContext2D.prototype
    // Replaced on the prototype, so it also works for canvases that the page creates later. The
    // original still draws the text.
    CanvasRenderingContext2D.prototype.fillText = function (text, ...where) {
      texts.push(text)
      fillText.call(this, text, ...where)
    }
    return texts
  })
  return () => painted.jsonValue()
}

it("shares a new record as a picture that includes it in the month's total", async () => {
  // Read before the record is made; both totals below are expected to grow by its amount.
  const before = await monthWage()
  const { today_amount } = await app.request<{ today_amount: string }>(people.worker, '/independent/stats')
  const page = await app.open('/home?record=1', { as: people.worker })
  // Has to be in place before the picture is drawn, since earlier texts aren't collected.
  const painted = await watchPainting(page)
  await button(page, /^产品/).click()
  await button(page, '轴套精车').click()
  await page.getByLabel('数量').fill('20')
  await button(page, '记工').click()
  await page.getByRole('dialog', { name: '报工成功' }).getByRole('button', { name: '分享' }).click()
  await page.getByAltText('分享海报').waitFor()
  // 20 pieces at 2.6 make 52.
  expect(await monthWage()).toBeCloseTo(before + 52, 2)
  await expect
    .poll(painted)
    .toEqual(expect.arrayContaining([yuanText(Number(today_amount) + 52), (before + 52).toFixed(2)]))

  const saved = page.waitForEvent('download')
  await button(page, '保存到相册').click()
  await waitForToast(page, '已保存')
  const picture = await readFile(await (await saved).path())
  // A PNG starts with one byte followed by these three letters.
  expect(picture.subarray(1, 4).toString()).toBe('PNG')
  // Width and height are stored as big-endian numbers at bytes 16 and 20 of a PNG.
  expect([picture.readUInt32BE(16), picture.readUInt32BE(20)]).toEqual([750, 1334])
})

it('updates the wages after a record is corrected, deleted and restored', async () => {
  const page = await app.open('/records', { as: people.worker })
  const before = await monthWage()

  await page.getByRole('button', { name: '修改这条记录：轴套精车' }).first().click()
  const sheet = page.getByRole('dialog', { name: '修改记录' })
  // The old quantity is needed to work out the difference in wages.
  const typed = Number(await sheet.getByLabel('数量').inputValue())
  const corrected = 777
  await sheet.getByLabel('数量').fill(String(corrected))
  await button(page, '保存修改').click()
  // A correction without a reason is refused and the sheet stays open.
  await waitForToast(page, '请填写修改原因')
  await sheet.getByLabel('修改原因').fill('少数了一箱')
  await button(page, '保存修改').click()
  await waitForToast(page, '已修改')
  await page.getByText(`${corrected} 件`).waitFor()
  // Only the difference counts. From 20 to 777 pieces, for example, the wage would grow by 757 ×
  // 2.6 = 1968.2.
  expect(await monthWage()).toBeCloseTo(before + (corrected - typed) * 2.6, 2)

  await page.getByRole('button', { name: '删除这条记录：轴套精车' }).first().click()
  await button(page, '确认删除').click()
  await waitForToast(page, '已删除，7 天内可联系后台恢复')
  await page.getByText(`${corrected} 件`).waitFor({ state: 'detached' })
  // Deleting removes the whole record, so the total falls below `before` by the original amount,
  // not just back to it.
  expect(await monthWage()).toBeCloseTo(before - typed * 2.6, 2)

  await page.getByRole('link', { name: /^打开回收站/ }).click()
  await page.getByRole('button', { name: '恢复记录：轴套精车' }).first().click()
  await page.getByLabel('原因').fill('删错了')
  await button(page, '确认恢复').click()
  await waitForToast(page, '已恢复，金额和记账都回来了')
  // The record comes back with its corrected quantity, not the original one.
  expect(await monthWage()).toBeCloseTo(before + (corrected - typed) * 2.6, 2)
})

it('never shows a month that loads late as another month', async () => {
  const page = await app.open('/records', { as: people.worker })
  await page.getByText('没有更多了').waitFor()
  // A placeholder for the compiler. The promise below replaces it at once with its own resolver.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const [thisMonth, lastMonth] = [0, 1].map((back) => {
    const now = new Date()
    // The 15th exists in every month; from the 31st, going back a month could land in the wrong
    // one. In January, month -1 becomes December of the year before. The Swedish format gives
    // year-month-day.
    return new Date(now.getFullYear(), now.getMonth() - back, 15).toLocaleDateString('sv').slice(0, 7)
  })
  await page.route(`**/independent/records?month=${lastMonth}`, async (route) => {
    // Holds last month's response back until the user has returned to this month.
    await released
    await route.continue()
  })
  await page.getByRole('button', { name: '上个月' }).click()
  await page.getByRole('status', { name: '加载中' }).waitFor()
  await page.getByRole('button', { name: '下个月' }).click()
  const shown = page.getByRole('article').first()
  await shown.waitFor()
  // Starts listening before the release, or the response could slip by.
  const lateResponse = page.waitForResponse((response) => response.url().includes(`month=${lastMonth}`))
  release()
  await lateResponse
  // The late response has arrived by now, and the card must still belong to this month.
  expect(await shown.textContent()).toContain(thisMonth)
})

it('renders a long month down to its first day, but never all at once', async () => {
  const month = monthAfter(monthOf(), -1)
  const { list } = await app.request<{ list: { work_date: string }[] }>(
    people.worker,
    `/independent/records?month=${month}`,
  )
  const page = await app.open('/records', { as: people.worker })
  await button(page, '上个月').click()
  await page.getByText(monthText(month)).waitFor()
  const cards = page.getByRole('article')
  // Waits for the month's first record, so that the scrolling below doesn't start on the former
  // month.
  await cards.filter({ hasText: list[0]!.work_date }).first().waitFor()
  // A page scrolls to its top once more shortly after opening.
  const firstDay = cards.filter({ hasText: list.at(-1)!.work_date })
  await expect
    .poll(async () => {
      // Repeated with each poll, because one scroll may be undone or may not reach the end while
      // more cards are rendered.
      await page.getByText('没有更多了').scrollIntoViewIfNeeded()
      return firstDay.count()
    })
    .toBeGreaterThan(0)
  // Fewer cards than records shows that cards out of view aren't kept on the page.
  expect(await cards.count()).toBeLessThan(list.length)
})

it('filters a month by kind of pay', async () => {
  const month = monthAfter(monthOf(), -1)
  const { list } = await app.request<{ list: { record_type: string; amount: string }[] }>(
    people.worker,
    `/independent/records?month=${month}`,
  )
  const overtime = list.filter(({ record_type }) => record_type === 'overtime')
  const page = await app.open(`/records?month=${month}`, { as: people.worker })
  const cards = page.getByRole('article')
  await cards.filter({ hasText: '轴套精车' }).first().waitFor()
  await page.getByRole('group', { name: '记录类型' }).getByRole('button', { name: '加班' }).click()
  // `count()` doesn't wait, so the other kinds of pay must be gone first.
  await cards.filter({ hasNotText: '加班' }).first().waitFor({ state: 'detached' })
  expect(await cards.count()).toBe(overtime.length)
  // The month's total stays the same.
  await page.getByText(`记工合计 · ${list.length} 笔`).waitFor()
})

it('exports the month as a workbook with every record, however many there are', async () => {
  const month = new Date().toLocaleDateString('sv').slice(0, 7)
  const address = `/independent/records?month=${month}`
  const { list } = await app.request<{ list: { id: number; work_date: string }[] }>(people.worker, address)
  // Repeats the month's real records up to 1500 and gives each its own id. This needs at least one
  // record, since the index is taken modulo the list's length.
  const records = Array.from({ length: 1500 }, (_, id) => ({ ...list[id % list.length]!, id }))
  const page = await app.open('/records', {
    as: people.worker,
    // The route is passed in through `before` so that it can answer the page's first request for
    // the list.
    before: (page) =>
      page.route(`**/api${address}`, (route) =>
        route.fulfill({ json: { code: 0, data: { list: records, total: records.length } } }),
      ),
  })
  const saved = page.waitForEvent('download')
  await button(page, '导出').click()
  await waitForToast(page, 'Excel已下载')
  const file = await saved
  expect(file.suggestedFilename()).toBe(
    `Kelvra_工资记录_林小满_${Number(month.slice(0, 4))}年${Number(month.slice(5))}月.xlsx`,
  )
  const [sheet] = await readExcelFile(await file.path())
  // The first six rows come before the records.
  const days = sheet!.data.slice(6).map(([day]) => day)
  // Compares every date in order, so missing, repeated or reordered rows would all show.
  expect(days).toEqual(records.map(({ work_date }) => work_date))
})

it('shows queued work next to the other records until it is booked', async () => {
  const page = await app.open('/home', { as: people.worker })
  // Blocks only the sending of new records. Reading the list must still work, because the queued
  // entry is shown beside it.
  await page.route(writeUrlPattern('/independent/records'), (route) =>
    route.request().method() === 'POST' ? route.abort() : route.fallback(),
  )
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await waitForClosedOverlay(page)
  await page.goto(`${app.url}/records`)
  const waiting = page.getByRole('region', { name: '未入账' })
  await waiting.getByText(/加班.*88\.80/).waitFor()
  await page.unroute(writeUrlPattern('/independent/records'))
  await backOnline(page)
  // Once booked, the entry leaves the waiting region and appears among the normal records.
  await waiting.waitFor({ state: 'detached' })
  await page.getByText('¥88.80').first().waitFor()
})

it('shows work once that was booked although the response was lost', async () => {
  const page = await app.open('/home', { as: people.worker })
  await page.route(writeUrlPattern('/independent/records'), async (route) => {
    if (route.request().method() !== 'POST') return route.fallback()
    // The server books the record before the page sees a failure, so the entry is queued although
    // it exists already.
    await route.fetch()
    return route.abort()
  })
  await enterOvertime(page)
  await waitForToast(page, KEPT_OFFLINE_TEXT)
  await waitForClosedOverlay(page)
  await page.goto(`${app.url}/records`)
  await page.getByText('¥88.80').first().waitFor()
  // The entry must not remain listed as unbooked.
  await page.getByRole('region', { name: '未入账' }).waitFor({ state: 'detached' })
})

it('explains in WeChat, which blocks downloads, where exporting works', async () => {
  // The last part of this text identifies WeChat's built-in browser.
  const userAgent = 'Mozilla/5.0 (Linux; Android 9) Chrome/120.0 Mobile Safari/537.36 MicroMessenger/8.0'
  const page = await app.open('/records', { as: people.worker, context: { userAgent } })
  await button(page, '导出').click()
  await waitForToast(page, '选「在浏览器打开」后再试')
})
