/*
 * Checks through the service's addresses that the reports agree with each other, with the payroll
 * and with the formal accounts, and that each user sees only what his rights allow. The service is
 * set up once for the whole file, so entries of one test are still there in the next. Tests that
 * add something therefore compare figures from before and after, and don't expect fixed totals.
 * Amounts are compared in fen, since sums of yuan with decimals may be inexact.
 */
import { beforeAll, expect, it } from 'vitest'
import { addDays, lastMonths, today } from '../../../clock'
import type { Fields } from '../../../database'
import { fenOf, sum } from '../../../fields'
import { type TestRequest, dataOf, serveTests, settleMonth } from '../../../testService'

/**
 * The oldest month comes first, so the current one is last.
 */
const [lastMonth, month] = lastMonths(2) as [string, string]
const { as, service } = serveTests(beforeAll)
const boss = as('13800000002')

const get = async (path: string) => {
  const answer = await boss('GET', path)
  // Stops at a refused request, which would otherwise only show up later as a missing field.
  expect(answer).toMatchObject({ status: 200 })
  return answer.data
}
const of = (report: string, query = `month=${month}`) => get(`/reports-v2/${report}?${query}`)
const fen = (rows: Fields[], field: string) => sum(rows, (row) => fenOf(row[field]))
/**
 * Adds up the entries behind a figure. They are already in fen, unlike the fields that `fen`
 * converts.
 */
const sources = async (type: string, requested: string) => {
  const found = await get(`/reports/result-sources?type=${type}&month=${requested}`)
  return sum(found.sources as { amount_cents: number }[], ({ amount_cents }) => amount_cents)
}
const exported = async (type: string, requested: string) =>
  (await of('export', `type=${type}&month=${requested}`)).rows

// Runs once for a finished month and once for the month under way, for which the reports must
// agree as well.
it.each([lastMonth, month])(
  'shows the same revenue, wages and profit of %s in every report',
  async (requested) => {
    const query = `month=${requested}`
    // The names on the left must stay in the order of the requests below.
    const [overview, profit, trend, salary, sales, purchases, statement] = await Promise.all([
      of('overview', query),
      of('profit/statement', query),
      of('overview/trend', query),
      of('production/salary', query),
      of('sales/daily', query),
      of('purchases/daily', query),
      get(`/factory/finance/reports/income-statement?period=${requested}`),
    ])
    // Ensures that the comparisons don't merely find 0 equal to 0. The current month is exempt, as
    // it may have no sales yet on its first days.
    if (requested === lastMonth) expect(overview.revenue).toBeGreaterThan(0)
    // Comparing a list with copies of one value shows all the deviating reports in a single
    // failure. The trend ends with the requested month, hence `at(-1)`.
    expect([
      profit.revenue,
      salary.total_revenue,
      sales.totals.total_amount,
      trend.list.at(-1).revenue,
    ]).toEqual(Array(4).fill(overview.revenue))
    expect([profit.laborCost, salary.total_salary]).toEqual(Array(2).fill(overview.cost_labor))
    expect([profit.materialCost, purchases.totals.total_amount]).toEqual(
      Array(2).fill(overview.cost_purchase),
    )
    expect([profit.netProfit, trend.list.at(-1).profit]).toEqual(Array(2).fill(overview.net_profit))
    expect(fenOf(profit.revenue)).toBe(statement.revenueCents)
    // The formal accounts contain wages only once they are approved.
    expect(fenOf(profit.totalCost) - fenOf(profit.laborCost)).toBe(
      statement.cogsCents + statement.periodExpenseCents,
    )
    // The rows of the single people must add up to the total, without a lost or doubled fen.
    expect(fen(salary.detail_list, 'total_salary')).toBe(fenOf(salary.total_salary))
    // Net pay equals the payroll. It excludes advances, which have already been paid out.
    const payroll = await get(`/salary/report?${query}`)
    // Three ways to the net pay: paid plus unpaid, the rows of the report, and the rows of the
    // export.
    expect([
      fenOf(salary.paid) + fenOf(salary.unpaid),
      fen(salary.detail_list, 'actual_salary'),
      fen(await exported('salary', requested), 'actual_salary'),
    ]).toEqual(Array(3).fill(fenOf(payroll.summary.total_actual)))
    // The net pay leaves out advances, so they are added again before it is compared with the
    // wages earned. `salary_ahead` has to be added on the other side for the two to balance.
    expect(fenOf(salary.paid) + fenOf(salary.unpaid) + fenOf(salary.advances)).toBe(
      fenOf(salary.total_salary) + fenOf(salary.salary_ahead),
    )
    expect(fen(sales.days, 'total_amount')).toBe(fenOf(sales.totals.total_amount))

    expect(await sources('profit', requested)).toBe(fenOf(profit.netProfit))
    expect(await sources('labor', requested)).toBe(fenOf(profit.laborCost))
    // The sources of type `cost` explain the material consumed, not the purchases that the profit
    // is calculated with.
    expect(await sources('cost', requested)).toBe(fenOf(profit.materialConsumeCost))

    expect(fen(await exported('profit', requested), 'amount')).toBe(fenOf(profit.netProfit))
    expect(fen(await exported('salary', requested), 'total_salary')).toBe(fenOf(salary.total_salary))
    expect(fen(await exported('sales', requested), 'total_amount')).toBe(fenOf(overview.revenue))
  },
)

it('counts a sale, its return, a purchase and an output record in the day, the month and the profit', async () => {
  // Sales, purchases and profit are those of the current month, while the output is counted for
  // today alone.
  const look = async () => ({
    sold: (await of('sales/daily')).totals.total_amount,
    bought: (await of('purchases/daily')).totals.total_amount,
    profit: (await of('overview')).net_profit,
    reports: (await of('production/daily', `start=${today()}&end=${today()}`)).totals.submission_count,
  })
  const before = await look()
  const post = async (path: string, fields: Fields) => (await boss('POST', path, fields)).data
  // 3 × 33.335 is 100.005, rounded to 100.01. The price has half a fen on purpose, to test the
  // rounding.
  const sale = await post('/factory/sales', { product_name: '旧货架', quantity: 3, unit_price: 33.335 })
  await post(`/factory/sales/${sale.id}/return`, { return_qty: 1, reason: '客户拒收' })
  // Entered and deleted again, so its 900 yuan must not appear in any of the figures.
  const wrong = await post('/factory/sales', { product_name: '记错的', quantity: 1, unit_price: 900 })
  await boss('DELETE', `/factory/sales/${wrong.id}`, {})
  await post('/factory/purchases', { product_name: '机油', quantity: 2, unit_price: 45 })
  const after = await look()
  const moved = (figure: keyof typeof before) => fenOf(after[figure]) - fenOf(before[figure])
  // 100.01 sold less 33.34 returned is 66.67, and the purchase is 2 × 45 = 90. The profit falls by
  // the difference, 23.33.
  expect([moved('sold'), moved('bought'), moved('profit')]).toEqual([6667, 9000, 6667 - 9000])

  const detail = await of('sales/detail', `date=${today()}&page=1&pageSize=50`)
  // Newest first, so the return precedes its sale. It has a row of its own with negative numbers,
  // and the deleted sale has none.
  expect(detail.records.slice(0, 2)).toMatchObject([
    { product_name: '旧货架（退货）', quantity: -1, total_amount: -33.34, remark: '客户拒收' },
    { product_name: '旧货架', quantity: 3, total_amount: 100.01 },
  ])
  // Holds as long as the day has no more than 50 records, because the total counts all pages and
  // the list only one.
  expect(detail.pagination).toMatchObject({ total: detail.records.length, page: 1, page_size: 50 })
})

it('counts rent that only has a voucher as a cost, until the voucher is reversed', async () => {
  const cost = async () => (await of('profit/statement')).otherCost
  const before = await cost()
  const accounts = (await get('/factory/finance/accounts')) as Fields[]
  // Vouchers refer to accounts by id, so the code is looked up in the list first.
  const line = (code: string, debitCents: number, creditCents: number) => ({
    accountId: accounts.find((account) => account.code === code)!.id,
    debitCents,
    creditCents,
  })
  // Debit and credit are equal: 80,050 fen, or 800.50 yuan, on both sides.
  const lines = [line('6602', 80_050, 0), line('1002', 0, 80_050)]
  const path = '/factory/finance/vouchers'
  const { id } = (await boss('POST', path, { businessDate: today(), lines })).data
  const step = (name: string) => boss('POST', `${path}/${id}/${name}`, { reason: '记错了' })
  // One after the other, as each step continues from the state that the last one left. Neither of
  // the two may change the cost yet; only posting does.
  for (const name of ['submit', 'approve']) await step(name)
  expect(await cost()).toBe(before)
  await step('post')
  // Adding 800.5 to a number with decimals may be inexact in the last digits, so a tiny deviation
  // is allowed.
  expect(await cost()).toBeCloseTo(before + 800.5, 6)
  await step('reverse')
  expect(await cost()).toBe(before)
})

it('lists the costs of a repair with its machine, but not in profit or accounts', async () => {
  const costs = async () => [
    (await of('profit/statement')).totalCost,
    (await get(`/factory/finance/reports/income-statement?period=${month}`)).periodExpenseCents,
  ]
  const before = await costs()
  const [device] = (await get('/factory/equipment')).list as Fields[]
  const repairs = `/factory/equipment/${String(device!.id)}/maintenance`
  // Dated today, so that it falls into the month that both figures cover. With a date in another
  // month, the test would pass without proving anything.
  await dataOf(boss('POST', repairs, { fault_desc: '换轴承', cost: 260.5, maintain_date: today() }))
  expect((await get(repairs)).list[0]).toMatchObject({ fault_desc: '换轴承', cost: 260.5 })
  expect(await costs()).toEqual(before)
})

it('shows a year whose parts equal the sums of its months', async () => {
  // The year of the previous month, not of today: in January this is the finished year, which has
  // data.
  const year = lastMonth.slice(0, 4)
  const { domains, meta } = await of('annual', `year=${year}`)
  const { business, salary, attendance, inventory, trade, staff } = domains
  expect(meta.degraded).toEqual([])
  const months = Array.from({ length: 12 }, (_, index) => `${year}-${String(index + 1).padStart(2, '0')}`)
  // Months are compared as text, which works because they are padded to two digits. Months still
  // to come are left out.
  const monthly = await Promise.all(
    months.filter((each) => each <= month).map((each) => of('overview', `month=${each}`)),
  )
  const whole = (field: string) => fen(monthly, field)
  expect([business.income, trade.sales_amount].map(fenOf)).toEqual(Array(2).fill(whole('revenue')))
  expect(fenOf(business.profit)).toBe(whole('net_profit'))
  expect(fenOf(trade.purchase_amount)).toBe(whole('cost_purchase'))
  // The wages split by kind, and those split by person below, must both give the same total as the
  // twelve months.
  const modes = sum(Object.values(salary.by_mode), fenOf)
  expect([fenOf(salary.total), modes, fen(staff, 'earned')]).toEqual(Array(3).fill(whole('cost_labor')))
  // Other income and deductions have their own entries, so nothing remains unknown.
  expect(salary.by_mode).toMatchObject({ other_income: expect.any(Number) })
  expect(salary.by_mode).not.toHaveProperty('unknown')
  // The days of the single people must add up to the attendance figure of the whole factory.
  expect(sum(staff, (person: Fields) => Number(person.work_days))).toBe(attendance.work_days)
  const last = business.by_month.at(-1)
  // The last row is matched by its month, since its position alone doesn't tell which month it is.
  expect(last.profit).toBe(monthly.find((each) => each.month === last.month).net_profit)
  // The closing stock equals the first month's plus all later movements.
  const [first, ...later] = inventory.by_month as Record<string, number>[]
  // Starts with the closing stock of the first month, which already includes that month's
  // movements. Only those of the later months are added, or the first would count twice.
  const rest = later.reduce((left, row) => left + row.inbound! - row.outbound!, first!.closing_stock!)
  expect(rest).toBeCloseTo(inventory.closing_stock, 6)
  // Naming a domain returns that one alone, with the same figures as in the full report.
  expect((await of('annual', `year=${year}&domain=trade`)).domains).toEqual({ trade })
})

it('shows the same profit as the income statement once the wages are approved', async () => {
  const statements = (await get(`/factory/salaries?month=${lastMonth}&pageSize=100`)).list as Fields[]
  // Approval has to come first, because the formal accounts contain wages only from then on. The
  // reports count them earlier, so the two profits would differ until this step.
  await boss('POST', '/salary/report/approve', { ids: statements.map(({ id }) => id) })
  const { preTaxProfitCents } = await get(`/factory/finance/reports/income-statement?period=${lastMonth}`)
  expect(fenOf((await of('overview', `month=${lastMonth}`)).net_profit)).toBe(preTaxProfitCents)
})

it('adds up the records of a day, with a separate total for each unit', async () => {
  const { days, totals } = await of('production/daily', `month=${lastMonth}`)
  expect(sum(days, (day: Fields) => Number(day.submission_count))).toBe(totals.submission_count)
  // Days are sorted newest first, so this is the latest day with output.
  const [day] = days
  // Rounded up, so that two pages hold all records even if their number is odd: 7 records make
  // pages of 4 and 3.
  const size = Math.ceil(day.submission_count / 2)
  const pages = await Promise.all(
    [1, 2].map((page) => of('production/detail', `date=${day.work_date}&page=${page}&pageSize=${size}`)),
  )
  const records = pages.flatMap((page) => page.records as Fields[])
  // Counting different ids reveals a record that is on both pages as well as one that is on
  // neither.
  expect(new Set(records.map(({ id }) => id)).size).toBe(day.submission_count)
  expect(fen(records, 'authoritative_amount')).toBe(fenOf(day.total_amount))
  expect(totals.quantity_totals.map(({ unit }: Fields) => unit)).toContain('千克')
})

it('shows the stock of a past day', async () => {
  const materials = (await of('inventory/materials')).list as Fields[]
  const now = (await exported('inventory', month)) as Fields[]
  const steel = now.find(({ item }) => item === '冷轧钢板')!
  // For the month under way, the export must show the stock as it is now.
  expect(steel.quantity).toBe(materials.find(({ name }) => name === '冷轧钢板')!.qty)
  const moves = (await get('/factory/inventory/logs?type=all&pageSize=100000')).list as Fields[]
  // A text that continues after the same beginning sorts later, so `2027-03-01 08:00` is after
  // `2027-03` and the first day is included.
  const since = moves.filter((row) => row.item_name === '冷轧钢板' && String(row.created_at) >= month)
  const then = ((await exported('inventory', lastMonth)) as Fields[]).find(({ item }) => item === '冷轧钢板')!
  // Calculates backwards: today's stock less everything that has moved since. Movements have a
  // sign, so with 140 now and +100 and -20 since, it was 60.
  expect(Number(then.quantity)).toBeCloseTo(
    Number(steel.quantity) - sum(since, ({ quantity }) => Number(quantity)),
    6,
  )
})

it('values items that cost less than a fen at the price paid', async () => {
  const rivets = async () =>
    ((await of('inventory/materials')).list as { id: number; name: string; value: number }[]).find(
      ({ name }) => name === '铆钉',
    )!
  const { id: material_id, value } = await rivets()
  // 10,000 × 0.015 is 150 yuan. A price rounded to whole fen would be 0.01 or 0.02 and give 100 or
  // 200.
  const bought = { material_id, product_name: '铆钉', quantity: 10_000, unit: '个', unit_price: 0.015 }
  expect(await boss('POST', '/factory/purchases', bought)).toMatchObject({ status: 200 })
  // A deviation below 2 yuan is accepted, far less than the 50 that a rounded price would cause.
  expect(Math.abs((await rivets()).value - value - 150)).toBeLessThan(2)
})

it('shows reports only to managers, wages to those who may see them, and exports to those with the right', async () => {
  const [worker, admin, finance] = await Promise.all(['13800000003', '13800000011', '13800000005'].map(as))
  const salary = `/reports-v2/production/salary?month=${lastMonth}`
  const file = `/reports-v2/export?type=salary&month=${lastMonth}`
  const status = async (request: TestRequest | undefined, path: string) =>
    (await request!('GET', path)).status
  // The worker may not see the report at all, and the admin may see it but not export it.
  expect([await status(worker, salary), await status(admin, file), await status(finance, file)]).toEqual([
    403, 403, 200,
  ])
  const salaryReport = async (request: TestRequest | undefined) => (await request!('GET', salary)).data
  expect((await salaryReport(finance)).detail_list.length).toBeGreaterThan(20)
  const { detail_list, total_salary } = await salaryReport(admin)
  // The admin gets the row of one person only.
  expect(detail_list.every(({ name }: Fields) => name === '罗建平')).toBe(true)
  // The total still covers everyone, so hiding rows must not reduce it.
  expect(total_salary).toBe((await salaryReport(finance)).total_salary)
  const behind = (await admin!('GET', `/reports/result-sources?type=labor&month=${lastMonth}`)).data.sources
  // The wages he may not see are merged into one row, which tells the number of people but no
  // names.
  expect(behind.map(({ label }: Fields) => label)).toEqual([
    '罗建平',
    expect.stringMatching(/^其他\d+人的工资$/),
  ])
  // Thanks to that row, the visible sources still explain the whole total.
  expect(sum(behind, ({ amount_cents }: Fields) => Number(amount_cents))).toBe(fenOf(total_salary))
  // The month is settled before it is paid. The payments are made now, so they are looked up in
  // the cash flow of the current month, not in the month they were earned in.
  await settleMonth(boss, lastMonth)
  await dataOf(boss('PUT', '/salary/report/pay', { month: lastMonth }))
  const flow = async (request: TestRequest | undefined) => {
    const { expense, list } = (await request!('GET', `/reports-v2/finance/income-expense?month=${month}`))
      .data
    const paid = (list as Fields[]).filter(({ category_name }) => category_name === '发放工资')
    return { expense, paid: fen(paid, 'amount'), notes: paid.map(({ note }) => String(note)) }
  }
  const [visible, hidden] = await Promise.all([flow(finance), flow(admin)])
  expect(visible.notes.length).toBeGreaterThan(20)
  // Payments to other people appear as a single entry without a name.
  expect(hidden.notes.filter((note) => !note.startsWith('罗建平'))).toEqual(['员工工资'])
  // Only the details are hidden: the sums are the same for both users.
  expect(hidden).toMatchObject({ expense: visible.expense, paid: visible.paid })

  const year = `/reports-v2/annual?year=${lastMonth.slice(0, 4)}`
  expect([await status(worker, year), await status(worker, year.replace('?', '/export?'))]).toEqual([
    403, 403,
  ])

  const backwards = `/reports-v2/sales/daily?start=${today()}&end=${addDays(today(), -1)}`
  // A period that ends before it starts is refused with 400. `constructor` is a name that ordinary
  // objects inherit, so it must be answered as unknown and not be found by a lookup of export
  // types.
  expect([
    await status(finance, backwards),
    await status(finance, '/reports-v2/export?type=constructor'),
  ]).toEqual([400, 404])
})

it('compares the current month with the same days of the previous one', async () => {
  // A new factory, so that the three sales below are the only figures in its profit.
  const phone = '13912340001'
  const sms_code = await service().smsCode(phone, 'register')
  await service().request('POST', '/independent/register', {
    username: '新厂长',
    phone,
    password: 'abcd1234',
    sms_code,
    salary_type: 'piece',
  })
  const owner = await service().as(phone, 'abcd1234')
  await owner('POST', '/factory/create', { factory_name: '新厂' })
  const sell = (sale_date: string, unit_price: number) =>
    owner('POST', '/factory/sales', { product_name: '盒子', quantity: 1, unit_price, sale_date })
  // The day before the first of this month, whatever the length of the previous one.
  const lastDay = addDays(`${month}-01`, -1)
  await sell(`${lastMonth}-01`, 100)
  // Counts only if the current month has reached the same day; a comparison with the full month
  // would include it each time.
  await sell(lastDay, 900)
  await sell(today(), 150)
  const { mom } = (await owner('GET', '/reports-v2/overview/trend')).data
  // At the end of a month, the same days may cover all of the previous one.
  const before = today().slice(8) >= lastDay.slice(8) ? 1000 : 100
  // Usually 150 against 100, an increase of 50 percent. Against the full 1000 it is a decrease of
  // 85 percent.
  expect(mom.profit_pct).toBe(Math.round(((150 - before) / before) * 10_000) / 100)
})

it('keeps a month’s wages with the team on the statement when a person moves', async () => {
  const statements = (await get(`/factory/salaries?month=${lastMonth}&pageSize=100`)).list as Fields[]
  // Approves the statements before the transfer, so that the wages are settled while the person is
  // still in the old team.
  await boss('POST', '/salary/report/approve', { ids: statements.map(({ id }) => id) })
  const groups = (await get('/factory/groups')).list as Fields[]
  const [from, to] = ['包装组', '装配组'].map((wanted) => groups.find(({ name }) => name === wanted)!.id)
  // Looks at the wages from two sides: the totals by team in the report, and the payroll filtered
  // by the old team.
  const look = async () => ({
    by_group: (await of('production/salary', `month=${lastMonth}`)).by_group,
    payroll: (await get(`/salary/report?month=${lastMonth}&group_id=${from}`)).list,
  })
  const before = await look()
  expect(before.payroll.length).toBeGreaterThan(1)
  const moved = before.payroll[0].user_id
  // The answer is checked because a refused transfer would leave everything unchanged, and the
  // comparison below would pass for the wrong reason.
  expect((await boss('POST', `/factory/staff/${moved}/transfer`, { toGroupId: to })).message).toBe('ok')
  expect(await look()).toEqual(before)
})
