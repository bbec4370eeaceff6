/*
 * Checks that debts, payments and reports agree with one another through the API of a test
 * service. The first test pays part of a manually entered debt and follows the amount into cash
 * and the summary. The second compares the list of debts with the summary and the reminders, and
 * the third compares the summary with other finance pages. Amounts are compared in fen, because
 * sums of yuan with decimals are not exact.
 */
import { expect, it } from 'vitest'
import { today } from '../../../clock'
import { type Fields, openDatabase } from '../../../database'
import { fenOf } from '../../../fields'
import { createTestService } from '../../../testService'
import { accountSums } from '../base/money'
import { factoryBook } from '../books/factoryBook'

it('books a payment for a manually entered debt once, and never more than is open', async () => {
  const service = createTestService()
  const manager = await service.as('13800000004')
  const items = async (type: string): Promise<Fields[]> =>
    (await manager('GET', `/account-periods/ledger?type=${type}`)).data.list
  const sums = async (type: string): Promise<Fields> =>
    (await manager('GET', '/account-periods/summary')).data.summary.find((row: Fields) => row.type === type)
  // Reads the cash balance in fen from the books, using a copy of the database so that the running
  // service is not disturbed. Each call makes a new copy and therefore sees the payments made so
  // far.
  const cash = () => {
    const db = openDatabase(service.copy())
    const factoryId = db.first('account', { phone: '13800000002' })!.factory_id!
    const fen = accountSums(factoryBook({ db, factoryId }, '2000-01-01', today())).cash!
    db.close()
    return fen
  }
  // A received payment raises cash and a paid one lowers it, hence the sign.
  for (const [type, sign] of [
    ['receivable', 1],
    ['payable', -1],
  ] as const) {
    // Fetches the debt anew at each call, so that later checks see the stored state and not the
    // first answer.
    const noted = async () => (await items(type)).find(({ origin }) => origin === 'manual')!
    const { id, total_amount } = await noted()
    // Both values must be taken before the payment, since the checks below compare differences.
    const [before, open] = [cash(), Number((await sums(type)).unpaid_amount)]
    // The ledger puts `manual:` before the ids of these debts, while the endpoint takes the bare
    // id.
    const pay = (amount: string, key: string) =>
      manager(
        'POST',
        `/account-periods/${String(id).replace('manual:', '')}/mark-paid`,
        { amount },
        { 'idempotency-key': key },
      )
    expect((await pay('100.10', `${type}-1`)).status).toBe(200)
    // The same key again: the request succeeds, but the next check allows only one change of
    // 100.10, which is 10010 fen.
    expect((await pay('100.10', `${type}-1`)).status).toBe(200)
    expect(cash() - before).toBe(sign * 10010)
    // A new key makes this a new payment. After 100.10 has been paid, the full total is more than
    // what is open, so it is refused.
    expect((await pay(String(total_amount), `${type}-2`)).status).toBe(400)
    expect((await noted()).paid_amount).toBe(100.1)
    // The unpaid sum must fall by exactly the one payment; the refused one leaves no trace.
    expect(Math.round((open - Number((await sums(type)).unpaid_amount)) * 100)).toBe(10010)
  }
  // A worker lacks the right to see the ledger.
  const worker = await service.as('13800000003')
  expect((await worker('GET', '/account-periods/ledger')).status).toBe(403)
  service.close()
})

it('lists open debts that add up to the summary, and lets a manager settle them', async () => {
  const service = createTestService()
  const manager = await service.as('13800000004')
  for (const type of ['receivable', 'payable']) {
    const { list } = (await manager('GET', `/account-periods/ledger?type=${type}`)).data as { list: Fields[] }
    const { summary } = (await manager('GET', '/account-periods/summary')).data as { summary: Fields[] }
    const row = summary.find((each) => each.type === type)!
    // Each difference is rounded to whole fen before it is added, so decimal errors cannot build
    // up.
    const openFen = (items: Fields[]) =>
      items.reduce(
        (fen, item) => fen + Math.round((Number(item.total_amount) - Number(item.paid_amount)) * 100),
        0,
      )
    expect(openFen(list)).toBe(Math.round(Number(row.unpaid_amount) * 100))
    const late = list.filter(({ overdue_days }) => Number(overdue_days) > 0)
    // Without late debts, the comparisons that follow would hold for empty lists and prove
    // nothing.
    expect(late.length).toBeGreaterThan(0)
    expect(openFen(late)).toBe(Math.round(Number(row.overdue_amount) * 100))
    const { overdue } = (await manager('GET', '/factory/settlement-reminders')).data
    const reminded = (overdue as Fields[]).filter(({ direction }) => direction === type)
    // Ids are sorted on both sides because only the set of debts matters here, not its order.
    expect(reminded.map(({ id }) => id).sort()).toEqual(late.map(({ id }) => id).sort())
    // Debts from trades are paid at the address of their sale or purchase, not through
    // `mark-paid`, so an open one is needed.
    const trade = list.find(({ origin, status }) => origin === 'trade' && status !== 'settled')!
    const address =
      type === 'receivable'
        ? `/factory/sales-receivables/${String(trade.trade_id)}/receive`
        : `/factory/purchase-payables/${String(trade.trade_id)}/pay`
    expect((await manager('POST', address, { amount: 1 })).status).toBe(200)
  }
  service.close()
})

it('shows the same debts on every page, with manually entered ones listed separately', async () => {
  const service = createTestService()
  const boss = await service.as('13800000002')
  const get = async (path: string): Promise<Fields> => (await boss('GET', path)).data
  const { summary } = (await get('/account-periods/summary')) as { summary: Fields[] }
  // Each row names a debt direction and the parts of the paths under which other pages show the
  // same debts.
  for (const [type, debts, report] of [
    ['receivable', 'sales-receivables', 'ar-aging'],
    ['payable', 'purchase-payables', 'ap-aging'],
  ]) {
    const open = fenOf(summary.find((row) => row.type === type)!.unpaid_amount)
    const { unpaid_amount, noted_amount } = await get(`/factory/${debts}/statistics`)
    // The period is the current month, the first seven characters of the date, such as `2026-03`.
    const { detailCents, notedCents } = await get(
      `/factory/finance/reconciliation/${type}?period=${today().slice(0, 7)}`,
    )
    // Makes sure that manually entered debts exist, so that listing them separately is really
    // tested.
    expect(notedCents).toBeGreaterThan(0)
    // Statistics are in yuan and the reconciliation is in fen, so the former are converted first.
    expect([fenOf(unpaid_amount), fenOf(noted_amount)]).toEqual([detailCents, notedCents])
    // The summary and the aging report include manually entered debts, so both equal the two
    // separate parts added together.
    expect([open, fenOf((await get(`/reports-v2/finance/${report}`)).totalAmount)]).toEqual([
      Number(detailCents) + Number(notedCents),
      open,
    ])
  }
  service.close()
})
