/*
 * Calls the service's endpoints as signed-in users and checks that the ledger, the statements and
 * the debts stay in step with the documents that cause them. Each test creates its own service and
 * closes it at the end; all but the last get it from tryAccounts, together with helpers for
 * reports and voucher drafts. Several tests take a snapshot before their first document and
 * compare only the difference, so the amounts already in the books don't matter. Requests for
 * documents mostly carry amounts in yuan, while vouchers and reports count in fen.
 */
import { expect, it } from 'vitest'
import { addDays, today } from '../../../clock'
import type { Fields } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { createTestService } from '../../../testService'

/**
 * The current month as YYYY-MM. Documents without a date of their own are expected to land in it.
 */
const period = today().slice(0, 7)
const finance = '/factory/finance'

async function tryAccounts() {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const get = async (path: string) => (await boss('GET', path)).data
  const report = (name: string) => get(`${finance}/reports/${name}?period=${period}`)
  /** A month's income statement. Checks that the documents behind it add up to the same amounts. */
  const income = async (month = period) => {
    const statement = await get(`${finance}/reports/income-statement?period=${month}`)
    const { lines } = await get(`/finance/reports/income-statement/sources?period=${month}`)
    // The names are bound by position, so they rely on the sources endpoint returning its lines in
    // the order revenue, cost, labor, expense.
    const [revenue, cost, labor, expense] = (lines as { sources: Fields[] }[]).map(({ sources }) =>
      sum(sources, ({ amount_cents }) => Number(amount_cents)),
    ) as [number, number, number, number]
    const { revenueCents, cogsCents, periodExpenseCents } = statement
    // Wages and purchases share an account, so the statement has a single amount for both, and
    // cost and labor must be added before comparing.
    expect([revenue, cost + labor, expense]).toEqual([revenueCents, cogsCents, periodExpenseCents])
    return { ...statement, labor }
  }
  const accounts = (await get(`${finance}/accounts`)) as Fields[]
  const idOf = (code: string) => accounts.find((account) => account.code === code)!.id
  // One debit line and one credit line of the same amount in fen. The amount is deliberately
  // untyped so that tests can pass invalid ones, and the extra fields come last so that they
  // override the date or period.
  const draft = (debit: string, credit: string, cents: unknown, fields: Fields = {}) => ({
    period,
    businessDate: today(),
    lines: [
      { accountId: idOf(debit), debitCents: cents, creditCents: 0 },
      { accountId: idOf(credit), debitCents: 0, creditCents: cents },
    ],
    ...fields,
  })
  return { ...service, boss, get, report, income, draft }
}

/** A random number generator that gives the same numbers in each run. */
function dice(seed: number) {
  // The state is multiplied and reduced modulo a prime, so it never becomes 0 unless the seed is a
  // multiple of that prime. Products stay below 2^53 and are therefore exact. With seed 1, the
  // first state is 48271, and a throw with 8 sides gives 7.
  return (sides: number) => {
    seed = (seed * 48271) % 2147483647
    return seed % sides
  }
}

it('balances after 1,000 random documents, with accounts that equal the open debts', async () => {
  const { boss, get, report, draft, close } = await tryAccounts()
  const throwDice = dice(20270101)
  const open: { path: string; settle: string; debts: string; id: number }[] = []
  let accepted = 0
  // Refused requests are allowed and don't count. The limit of 3,000 attempts ends the loop if too
  // many are refused, and the check after it then fails.
  for (let count = 0; accepted < 1000 && count < 3000; count++) {
    // While the list is empty, this reads index 0 and gets undefined, which forces a new trade
    // below. Trades are never removed from the list, so later actions can also meet one that is
    // already paid or deleted.
    const trade = open[throwDice(open.length || 1)]
    // From 0.01 to 900.00.
    const amount = (1 + throwDice(90_000)) / 100
    // Of eight equally likely actions, 0 to 2 create a trade, 3 and 4 settle one, 5 returns goods,
    // 6 deletes, and 7 writes a voucher by hand.
    const act = throwDice(8)
    let answer
    if (act < 3 || !trade) {
      const isSale = throwDice(2) === 1
      const path = isSale ? '/factory/sales' : '/factory/purchases'
      // Prices have three decimals, so quantity times price often isn't a whole number of fen and
      // rounding is tested too. Two of three trades are on credit.
      answer = await boss('POST', path, {
        product_name: '旧货架',
        quantity: 1 + throwDice(9),
        unit_price: (1 + throwDice(99_999)) / 1000,
        payment_mode: throwDice(3) ? 'credit' : 'cash',
        payment_days: 30,
      })
      open.push({
        path,
        settle: isSale ? 'receive' : 'pay',
        debts: isSale ? '/factory/sales-receivables' : '/factory/purchase-payables',
        id: answer.data.id,
      })
    } else if (act < 5) answer = await boss('POST', `${trade.debts}/${trade.id}/${trade.settle}`, { amount })
    else if (act === 5) answer = await boss('POST', `/factory/sales/${trade.id}/return`, { return_qty: 1 })
    else if (act === 6) answer = await boss('DELETE', `${trade.path}/${trade.id}`, {})
    else {
      // The amount is in fen here, from 1 to 99,999. The answer stays that of the draft, so the
      // voucher counts as one document however many steps follow.
      answer = await boss('POST', `${finance}/vouchers`, draft('6602', '1002', 1 + throwDice(99_999)))
      for (const step of ['submit', 'approve', 'post'])
        await boss('POST', `${finance}/vouchers/${answer.data.id}/${step}`, {})
      // About half of the posted vouchers are reversed again, so counter entries are part of the
      // mix.
      if (throwDice(2))
        await boss('POST', `${finance}/vouchers/${answer.data.id}/reverse`, { reason: '记错了' })
    }
    if (answer.status === 200) accepted++
  }
  expect(accepted).toBe(1000)

  const sheet = await report('balance-sheet')
  expect(sheet.balanced).toBe(true)
  // Compares the amounts as well, so that the report's own flag isn't the only evidence.
  expect(sheet.assetsCents).toBe(sheet.liabilitiesCents + sheet.equityCents)
  const trial = await report('trial-balance')
  expect([trial.balanced, trial.debitTotal]).toEqual([true, trial.creditTotal])
  const flow = await report('cash-flow')
  const cashRows = (trial.rows as Fields[]).filter(({ code }) => code === '1002')
  // The cash flow must match what the trial balance shows for account 1002: debits minus credits
  // of the month.
  expect(flow.netChangeCents).toBe(sum(cashRows, (row) => Number(row.periodDebit) - Number(row.periodCredit)))
  // The whole change has to be operating cash, because this test creates only trades, their
  // settlements and expenses.
  expect(flow.operatingInCents - flow.operatingOutCents).toBe(flow.netChangeCents)

  for (const [kind, debts] of [
    ['receivable', '/factory/sales-receivables'],
    ['payable', '/factory/purchase-payables'],
  ] as const) {
    // The debts page adds up unpaid documents in yuan. The reconciliation must find the same total
    // in fen and agree with the ledger.
    const { unpaid_amount } = await get(`${debts}/statistics`)
    expect(await get(`${finance}/reconciliation/${kind}`)).toMatchObject({
      detailCents: fenOf(unpaid_amount),
      status: 'balanced',
    })
  }
  close()
}, 120_000)

it('books a credit sale, its returns and its receipts to the fen', async () => {
  const { boss, get, report, income, close } = await tryAccounts()
  const look = async () => {
    const [{ revenueCents }, flow, debt] = [
      await income(),
      await report('cash-flow'),
      await get(`${finance}/reconciliation/receivable`),
    ]
    expect(debt.status).toBe('balanced')
    return [revenueCents, flow.endingCashCents, debt.detailCents] as number[]
  }
  const before = await look()
  // Changes since the snapshot, in the order revenue, cash, open receivables.
  const moved = async () => (await look()).map((fen, at) => fen - before[at]!)
  const terms = { payment_mode: 'credit', payment_days: 30 }
  // 7 × 0.335 is 2.345, which is half a fen too much for 234 and must be booked as 235.
  const sale = { product_name: '旧货架', quantity: 7, unit_price: 0.335, ...terms }
  const { id } = (await boss('POST', '/factory/sales', sale)).data
  expect(await moved()).toEqual([235, 0, 235])
  const give = () => boss('POST', `/factory/sales/${id}/return`, { return_qty: 2, reason: '客户拒收' })
  const receive = (amount: number, key: string) =>
    boss('POST', `/factory/sales-receivables/${id}/receive`, { amount }, { 'idempotency-key': key })
  // Five pieces remain: 5 × 0.335 is 1.675, rounded to 168 fen.
  await give()
  expect(await moved()).toEqual([168, 0, 168])
  // The same request without an idempotency key is a second return, not a repetition. Three pieces
  // remain, and 1.005 becomes 101 fen.
  await give()
  expect(await moved()).toEqual([101, 0, 101])
  await receive(0.5, 'first')
  // Its response was lost, so the client sends it again.
  await receive(0.5, 'first')
  expect(await moved()).toEqual([101, 50, 51])
  // The remaining 51 fen must clear the debt exactly, with no fen left over from the rounding.
  await receive(0.51, 'second')
  expect(await moved()).toEqual([101, 101, 0])
  close()
})

it('books wages and advances to the fen when statements are locked, unlocked, approved and paid', async () => {
  const { boss, as, get, report, income, close } = await tryAccounts()
  // The previous month: the day before 2027-03-01 is 2027-02-28, which gives 2027-02.
  const month = addDays(`${period}-01`, -1).slice(0, 7)
  const statements = async (): Promise<Fields[]> =>
    (await get(`/factory/salaries?month=${month}&pageSize=100`)).list
  const look = async () => {
    for (const kind of ['wages', 'advances'])
      expect((await get(`${finance}/reconciliation/${kind}`)).status).toBe('balanced')
    expect((await report('balance-sheet')).balanced).toBe(true)
    // Labor is read for the month of the wages, but cash for the current month, because the cost
    // belongs to the month worked and the money leaves today.
    return [(await income(month)).labor, (await report('cash-flow')).endingCashCents] as number[]
  }
  const before = await look()
  const moved = async () => (await look()).map((fen, at) => fen - before[at]!)
  // A deducted advance is added back, since it was part of the wage but paid out earlier. A net
  // amount of 5,000 with a deduction of 300 costs 530,000 fen.
  const costOf = (rows: Fields[]) =>
    sum(rows, ({ net_amount, borrow_deduct }) => fenOf(net_amount) + fenOf(borrow_deduct))

  // Needs a statement with a deduction, or the second half of costOf would go untested.
  const own = (await statements()).find(({ borrow_deduct }) => borrow_deduct)!
  const lock = (way: string) => boss('PUT', `/factory/salaries/${own.id as number}/${way}`, {})
  await lock('lock')
  // Locking twice must book the cost once.
  await lock('lock')
  expect(await moved()).toEqual([costOf([own]), 0])
  await lock('unlock')
  expect(await moved()).toEqual([0, 0])
  const [year, number] = month.split('-').map(Number)
  const extra = { user_ids: [own.user_id], year, month: number, amount: 100.01, description: '加班' }
  await boss('POST', '/salary/other-income/batch', extra)
  await lock('lock')
  // The row in own was read before the extra income, so its 100.01 is added here as 10,001 fen.
  expect(await moved()).toEqual([costOf([own]) + 10_001, 0])

  // Read again, because the extra income has changed one statement. That statement is already
  // booked by its lock, so approving all of them must not book it twice.
  const all = await statements()
  const ids = all.map(({ id }) => id)
  await boss('POST', '/salary/report/approve', { ids })
  await boss('POST', '/salary/report/approve', { ids })
  expect(await moved()).toEqual([costOf(all), 0])
  const { paid_amount } = (await boss('PUT', '/salary/report/pay', { month })).data
  await boss('PUT', '/salary/report/pay', { month })
  // Paying moves cash but no cost, and the second payment run moves nothing.
  expect(await moved()).toEqual([costOf(all), -fenOf(paid_amount)])

  const worker = await as('13800000003')
  const { id } = (await worker('POST', '/factory/borrowing-requests', { amount: 300.5 })).data
  await boss('POST', `/factory/borrowing-requests/${id}/approve`, { status: 'approved' })
  // An approved advance takes 30,050 fen from cash and leaves labor as it was, because it is a
  // claim on the worker until it is deducted.
  expect(await moved()).toEqual([costOf(all), -fenOf(paid_amount) - 30_050])
  close()
})

it('counts a voucher once it is posted, requires its steps in order, and reverses it', async () => {
  const { boss, report, draft, close } = await tryAccounts()
  const spent = async () => (await report('income-statement')).periodExpenseCents
  const before = await spent()
  const { id } = (await boss('POST', `${finance}/vouchers`, draft('6602', '1002', 12_345))).data
  const step = async (name: string, fields = {}) =>
    (await boss('POST', `${finance}/vouchers/${id}/${name}`, fields)).status
  // A step out of order is a conflict, 409, while a missing reason further down is a bad request,
  // 400.
  expect(await step('post')).toBe(409)
  // The rejection without a reason must leave the voucher submitted, or the approval after it
  // would fail.
  expect([await step('submit'), await step('reject'), await step('approve')]).toEqual([200, 400, 200])
  // Approval alone doesn't touch the statement; only posting does.
  expect(await spent()).toBe(before)
  // Repeating the step after a lost response books nothing more.
  expect([await step('post'), await step('post')]).toEqual([200, 200])
  expect(await spent()).toBe(before + 12_345)
  const reason = { reason: '重复入账' }
  expect([await step('reverse'), await step('reverse', reason), await step('reverse', reason)]).toEqual([
    400, 200, 200,
  ])
  expect(await spent()).toBe(before)
  close()
})

it('refuses to reverse only the voucher of a sale, and removes the debt when the sale is deleted', async () => {
  const { boss, get, close } = await tryAccounts()
  const claim = async () => await get(`${finance}/reconciliation/receivable`)
  const before = (await claim()).detailCents
  const sale = {
    product_name: '旧货架',
    quantity: 1,
    unit_price: 80,
    payment_mode: 'credit',
    payment_days: 30,
  }
  const { id } = (await boss('POST', '/factory/sales', sale)).data
  const counter = async () => {
    // The list is sorted newest first, so each call aims at the voucher booked last: first that of
    // the sale, later that of the receipt.
    const [voucher] = (await get(`${finance}/vouchers?period=${period}`)) as Fields[]
    return boss('POST', `${finance}/vouchers/${String(voucher!.id)}/reverse`, { reason: '记错了' })
  }
  expect(await counter()).toMatchObject({
    status: 400,
    message: expect.stringContaining('请到「销售管理」删除'),
  })
  expect(await claim()).toMatchObject({ detailCents: before + 8000, status: 'balanced' })

  // A mistyped receipt is deleted with its voucher.
  await boss('POST', `/factory/sales-receivables/${id}/receive`, { amount: 80 })
  expect(await claim()).toMatchObject({ detailCents: before, status: 'balanced' })
  // A sale with a receipt can't be deleted. The message points to the vouchers, where reversing
  // the receipt's voucher also deletes the receipt and reopens the debt of 8,000 fen.
  expect((await boss('DELETE', `/factory/sales/${id}`, {})).message).toContain('「会计凭证」')
  expect((await counter()).status).toBe(200)
  expect(await claim()).toMatchObject({ detailCents: before + 8000, status: 'balanced' })

  await boss('DELETE', `/factory/sales/${id}`, {})
  // Reversing that voucher can't restore the debt either.
  expect((await counter()).status).toBe(400)
  expect(await claim()).toMatchObject({ detailCents: before, status: 'balanced' })
  close()
})

it('refuses vouchers that are unbalanced, in fractions, on a heading or in a closed month', async () => {
  const { boss, as, get, draft, close } = await tryAccounts()
  const closed = ((await get(`${finance}/periods`)) as Fields[]).filter(({ status }) => status === 'closed')
  expect(closed).toHaveLength(12)
  const businessDate = `${closed[0]!.period as string}-15`
  const whole = draft('6602', '1002', 100)
  // Each entry breaks one rule. The last two also set the period, to the matching month or to
  // nothing, because otherwise the mismatch of date and period would be refused first and hide the
  // closed or missing month.
  const wrong = [
    { ...whole, lines: [whole.lines[0]!, { ...whole.lines[1], creditCents: 99 }] },
    { ...whole, lines: [whole.lines[0]!] },
    draft('6602', '1002', 0.5),
    draft('6602', '1002', -100),
    draft('2221', '1002', 100),
    draft('6602', '1002', 100, { businessDate: `${period}-32` }),
    draft('6602', '1002', 100, { businessDate, period: businessDate.slice(0, 7) }),
    draft('6602', '1002', 100, { businessDate: addDays(today(), 4000), period: '' }),
  ]
  for (const voucher of wrong) expect((await boss('POST', `${finance}/vouchers`, voucher)).status).toBe(400)

  const sale = { product_name: '旧货架', quantity: 1, unit_price: 1, sale_date: businessDate }
  const sales = async () => (await get('/factory/sales?status=all')).total
  // The count shows that a refused sale leaves no row behind.
  const before = await sales()
  expect((await boss('POST', '/factory/sales', sale)).status).toBe(400)
  expect(await sales()).toBe(before)

  // Initializing the year again doesn't reopen its months.
  await boss('POST', `${finance}/periods/init`, { year: Number(businessDate.slice(0, 4)) })
  expect((await boss('POST', '/factory/sales', sale)).status).toBe(400)

  const worker = await as('13800000003')
  expect((await worker('GET', `${finance}/vouchers`)).status).toBe(403)
  expect((await worker('POST', `${finance}/accounts/init`, {})).status).toBe(403)
  close()
})

it('refuses statements without accounts, and books earlier sales when the accounts are created', async () => {
  const service = createTestService()
  const founder = '13800000001'
  await (
    await service.as(founder)
  )('POST', '/factory/create', { factory_name: '新厂' })
  // Taken anew after the factory was created, and used for everything that belongs to it.
  const boss = await service.as(founder)
  await boss('POST', '/factory/sales', {
    product_name: '旧货架',
    quantity: 1,
    unit_price: 80,
    payment_mode: 'credit',
    payment_days: 30,
  })
  const statement = () => boss('GET', `${finance}/reports/income-statement?period=${period}`)
  expect((await statement()).status).toBe(400)
  // The reconciliation works without accounts, because its detail comes from the documents: 80
  // yuan are 8,000 fen.
  const { detailCents } = (await boss('GET', `${finance}/reconciliation/receivable?period=${period}`)).data
  expect(detailCents).toBe(8000)
  // Creating the accounts books the earlier sale, so its revenue appears without any further
  // document.
  await boss('POST', `${finance}/accounts/init`, {})
  expect((await statement()).data.revenueCents).toBe(8000)
  service.close()
})
