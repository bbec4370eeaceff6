/*
 * Browser tests for the queue of entries that could not be sent. Most of them block the address
 * for new records, enter overtime through the form and watch the status bar or the list of
 * unbooked entries. They then lift the block and signal the connection with `backOnline`.
 * `openWithWrite` takes another way in: it plants a ready-made entry in localStorage before the
 * application starts. Request counters are attached early, so that a repeated or automatic sending
 * shows up as a wrong number.
 */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { backOnline, button, enterOvertime, people, waitForToast, useApp, writeUrlPattern } from './support'

const app = useApp()

const bar = (page: Page, text: string) => page.getByRole('status').filter({ hasText: text })

/** Opens the boss's dashboard on a device with a queued entry from an earlier offline visit. */
async function openWithWrite(domain: string, payload: { method: string; url: string; data: object }) {
  // The application doesn't run on this page, so it can't process the entry too early.
  const page = await app.open('/user-agreement.html', { as: people.boss })
  // The callback runs in the browser and can't see variables of the test, so both values go in as
  // arguments.
  await page.evaluate(
    ({ domain, payload }) => {
      // This needs a signed-in user: without `userInfo` in localStorage the parse or the reads
      // below would throw.
      const user = JSON.parse(localStorage.userInfo) as { id: number; factory_id: number }
      const copy = `${user.id}_f${user.factory_id}`
      // The same key serves as the name in the stored map, as the entry's `idempotencyKey` and as
      // its `_pk`; the three must agree.
      const idempotencyKey = crypto.randomUUID()
      const item = {
        idempotencyKey,
        domain,
        payload,
        scope: { copy, database: `tlx_${copy}` },
        status: 'pending',
        retries: 0,
        createdAt: Date.now(),
        updatedAt: Date.now(),
        _pk: idempotencyKey,
      }
      // Here a single key holds a map of entries, and any former content is replaced. The first
      // test below instead finds an entry under a key of its own, which contains ':sync_outbox:'.
      localStorage.setItem(`tlx-outbox-v1:${copy}:sync_outbox`, JSON.stringify({ [idempotencyKey]: item }))
    },
    { domain, payload },
  )
  let sent = 0
  // The listener is attached before the dashboard loads, because the entry may be sent during
  // startup. It counts PUT requests to any address.
  page.on('request', (request) => void (request.method() === 'PUT' && sent++))
  await page.goto(`${app.url}/factory/dashboard`)
  return { page, sent: () => sent }
}

it('sends an entry once on request after eight failed attempts, even with newer ones in the queue', async () => {
  const booked = await app.countEntries()
  const page = await app.open('/home', { as: people.worker })
  const address = writeUrlPattern('/independent/records')
  let sent = 0
  // Aborted requests count too: the event fires when the page issues a request, whatever its
  // outcome.
  page.on('request', (request) => void (address.test(request.url()) && sent++))
  await page.route(address, (route) => route.abort())
  await enterOvertime(page)
  await bar(page, '待同步').waitFor()
  // Skips the hours that seven more attempts would take.
  await page.evaluate(() => {
    // Taking the first match is enough because the queue holds one entry at this point.
    const key = Object.keys(localStorage).find((name) => name.includes(':sync_outbox:'))!
    localStorage[key] = JSON.stringify({ ...JSON.parse(localStorage[key]), status: 'dead', retries: 8 })
  })
  // The application has to start again to pick up the edited entry from localStorage.
  await page.reload()
  await bar(page, '需处理').waitFor()
  // The address is still blocked here. Being online again must not resend the entry by itself; an
  // attempt would raise `sent`.
  await backOnline(page)

  await page.unroute(address)
  // The second entry goes through at once, so the list below must count only the older one.
  await enterOvertime(page)
  await waitForToast(page, '已入账')
  await bar(page, '需处理').click()
  await page.getByText('共 1 条未入账').waitFor()
  await button(page, '重试').click()
  await page.getByText('暂无未入账单据').waitFor()
  // One blocked attempt, then one request for the newer entry and one for the manual retry make 3.
  // An automatic resend of the failed entry would make it 4.
  expect(sent).toBe(1 + 2)
  expect(await booked()).toBe(2)
})

it('shows both values of a conflicting quantity, and lets the user decide', async () => {
  const records = await app.request<{ list: { id: number; quantity: number }[] }>(
    people.boss,
    '/factory/records',
  )
  const [{ id, quantity }] = records.list as [{ id: number; quantity: number }]
  // The snapshot is one off on purpose. If the server has 100, the entry expects 101, so the
  // update conflicts and the page shows 100 next to 101.
  const { page, sent } = await openWithWrite('records.update', {
    method: 'put',
    url: `/factory/records/${id}`,
    data: { quantity: 7, expected_snapshot: { quantity: quantity + 1 } },
  })
  await bar(page, '冲突待确认').click()
  await page.getByText(`服务器数量=${quantity} / 本地=${quantity + 1}`).waitFor()
  await backOnline(page)
  await page.reload()
  await bar(page, '冲突待确认').waitFor()
  // Leaves time for a late resend, which the count below would otherwise miss.
  await page.waitForLoadState('networkidle')
  // The one PUT is the attempt that found the conflict. Neither the connection nor the reload may
  // cause another before the user decides.
  expect(sent()).toBe(1)
})

it('empties the list of pending entries when the connection is back', async () => {
  const page = await app.open('/home', { as: people.worker })
  const address = writeUrlPattern('/independent/records')
  await page.route(address, (route) => route.abort())
  await enterOvertime(page)
  await bar(page, '待同步').click()
  await page.getByText('共 1 条未入账').waitFor()
  // The block has to go first, or the attempt that `backOnline` sets off would fail again.
  await page.unroute(address)
  await backOnline(page)
  await page.getByText('暂无未入账单据').waitFor()
})

it('announces a booked entry to screen readers while a form is open', async () => {
  const page = await app.open('/home', { as: people.worker })
  const address = writeUrlPattern('/independent/records')
  await page.route(address, (route) => route.abort())
  await enterOvertime(page)
  await bar(page, '待同步').waitFor()
  await button(page, '记 工').click()
  // The open form makes the application inert, which hides status messages inside it from screen
  // readers.
  await page.locator('#app[inert]').waitFor()
  await page.unroute(address)
  await backOnline(page)
  // Matches a status element only if none of its ancestors is inert, so a message inside the
  // blocked application doesn't count.
  await page.locator(':not([inert] *)[role=status]').filter({ hasText: '已入账' }).waitFor()
})

it.each([
  ['worker', '/outbox-pending', 0],
  ['boss', '/factory/outbox-pending', 1],
] as const)(
  'shows the %s only relevant notes in the list of pending entries',
  async (person, path, times) => {
    const page = await app.open(path, { as: people[person] })
    // `count()` doesn't wait. Without this line it could return 0 on a page that is still empty,
    // and the worker's case would pass for no reason.
    await page.getByText('待同步、同步失败或已拒绝的写操作。').waitFor()
    expect(await page.getByText('不可发放工资').count()).toBe(times)
  },
)
