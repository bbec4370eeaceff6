/*
 * Drives the real service under a fake clock through April and May 2027, approving and paying
 * February to May, with raises, late reports, fines, an advance and a price increase on the way.
 * `beforeAll` does all of this once, and the tests then compare the answers. One test checks that
 * the screens agree with each other; the other compares the factory's statements with `expected`,
 * which reads the same database file through a second connection. The order of the steps matters,
 * because the moment of a report relative to an approval decides which month pays for it.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'libsql'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Fields } from '../../../database'
import { type TestRequest, settleMonth, createTestService } from '../../../testService'

/**
 * Calculates the wages of the whole demonstration factory for three months a second time: from the database
 * rows, in whole fen, without any code of the service.
 */

type Raw = Record<string, string | number | null> & { id: number }

/**
 * A real file is needed rather than an in-memory database, because the service and `raw` open it
 * as two separate connections.
 */
const folder = mkdtempSync(join(tmpdir(), 'kelvra-'))
let service: ReturnType<typeof createTestService>
let raw: InstanceType<typeof Sqlite>
let boss: TestRequest
const people = new Map<string, TestRequest>()

/**
 * Queries the table again on each call, so callers see what the service has stored by then. A
 * value that must survive a later change, such as `listed`, has to be read beforehand.
 */
const rows = (kind: string) =>
  raw
    .prepare('SELECT id, data FROM rows WHERE kind = ? ORDER BY id')
    .all(kind)
    .map((row) => {
      const { id, data } = row as { id: number; data: string }
      // The id comes after the spread, so the column wins over an id inside the JSON.
      return { ...JSON.parse(data), id } as Raw
    })
/**
 * Inserts directly into the table, so none of the service's own steps for a new row run, and the
 * caller must supply every field that matters.
 */
const write = (kind: string, data: object) =>
  raw.prepare('INSERT INTO rows (kind, data) VALUES (?, ?)').run(kind, JSON.stringify(data))

/**
 * Only `Date` is replaced. Real timers keep running, so the awaited requests can still finish. The
 * clock stands still until the next call and may also be set back.
 */
const setClock = (moment: string) =>
  vi.useFakeTimers({ now: new Date(moment.replace(' ', 'T')), toFake: ['Date'] })
/** Signs everyone in again, because sessions expire after thirty days. */
async function enter(day: string) {
  setClock(`${day} 08:00:00`)
  boss = await service.as('13800000002')
  for (const phone of [PIECE, CHANGED, PACKER, IDLE]) people.set(phone, await service.as(phone))
}
const as = (phone: string) => people.get(phone)!

/**
 * Paid by the piece; first by the piece, then by the day; a packer with a daily wage; a packer whose work is
 * reported late.
 */
const PIECE = '13800000003'
const CHANGED = '13900000110'
const PACKER = '13900000116'
const IDLE = '13900000124'
const idOf = (phone: string) => rows('account').find((account) => account.phone === phone)!.id

const daysOf = (month: string) => {
  const [year, number] = month.split('-').map(Number) as [number, number]
  // Day 0 of the following month is the last day of this one. `number` counts from 1 but
  // `Date.UTC` counts months from 0, so for 2027-04 this is day 0 of May, which gives 30.
  const length = new Date(Date.UTC(year, number, 0)).getUTCDate()
  return Array.from({ length }, (_, index) => `${month}-${String(index + 1).padStart(2, '0')}`)
}
const isSunday = (day: string) => new Date(`${day}T00:00:00Z`).getUTCDay() === 0

/** When each month's statements were approved. After that, the month pays nothing more. */
const APPROVED: [month: string, moment: string][] = [
  ['2027-02', '2027-04-01 09:00:00'],
  ['2027-03', '2027-04-02 09:00:00'],
  ['2027-04', '2027-05-02 09:00:00'],
  ['2027-05', '2027-06-01 09:00:00'],
]
/**
 * Must stay in calendar order, because `paidWith` takes the next element as the following month.
 */
const MONTHS = APPROVED.map(([month]) => month)

async function payMonth(month: string) {
  // Guards against an empty run: at least nine statements must have been settled before the month
  // is paid.
  expect((await settleMonth(boss, month)).length).toBeGreaterThan(8)
  expect((await boss('PUT', '/salary/report/pay', { month })).data.paid).toBe(true)
}

let product: Raw
const report = (phone: string, work_date: string, quantity: number, time = '17:00') =>
  as(phone)('POST', '/factory/records', {
    product_id: product.id,
    quantity,
    work_date,
    work_time: `${work_date}T${time}`,
  })

/** Reports output on every working day of a month, and runs the given events on their days. */
async function workThrough(month: string, happens: Record<string, () => Promise<unknown>>) {
  for (const [index, day] of daysOf(month).entries()) {
    // Together with the sign-in on the first of each month, this leaves at most 17 days between
    // sign-ins.
    if (day.endsWith('-15')) await enter(day)
    setClock(`${day} 18:30:00`)
    if (!isSunday(day))
      for (const [place, phone] of [PIECE, CHANGED, PACKER].entries()) {
        // Varies the output between 40.5 and 62.5 so that days and people differ. On the first of
        // the month the three report 40.5, 43.5 and 46.5.
        const answer = await report(phone, day, 40.5 + ((index * 7 + place * 3) % 23))
        expect(answer.status).toBe(200)
      }
    // Runs after the day's reports, and on Sundays too. It is awaited, so an event that moves the
    // clock ends before the next day sets it again.
    await happens[day]?.()
  }
}

const staff = (phone: string, fields: Fields) => boss('PUT', `/factory/wages/${idOf(phone)}`, fields)
/**
 * A punch makes the day count as worked even without any output. April 18 is a Sunday on which the
 * packer reports nothing, so his day wage for it rests on this row alone.
 */
const punch = (phone: string, punch_date: string, fine_amount = 0) =>
  write('attendance', {
    factory_id: factoryId,
    user_id: idOf(phone),
    punch_date,
    punch_in: '08:20:00',
    punch_out: '17:30:00',
    late_minutes: fine_amount ? 20 : 0,
    early_minutes: 0,
    fine_amount,
    created_at: `${punch_date} 08:20:00`,
  })
let factoryId: number

/** What each tier paid for the product before the price increase. */
let listed: Map<number, number>
const DEARER = 0.8765

// The service must exist before `raw` reads the file, and `factoryId`, `product` and `listed` must
// be set before the first report or punch uses them.
beforeAll(async () => {
  setClock('2027-03-31 18:40:00')
  service = createTestService(join(folder, 'factory.db'))
  raw = new Sqlite(join(folder, 'factory.db'))
  factoryId = Number(rows('account').find(({ phone }) => phone === PIECE)!.factory_id)
  product = rows('product').find(({ unit, unit_price }) => unit === '个' && Number(unit_price) > 0)!

  listed = new Map(
    rows('tier_price')
      .filter(({ product_id }) => product_id === product.id)
      .map(({ tier_id, unit_price }) => [Number(tier_id), Number(unit_price)]),
  )

  await enter('2027-04-01')
  setClock('2027-04-01 09:00:00')
  await payMonth('2027-02')
  await workThrough('2027-04', {
    '2027-04-02': () => {
      // Sets the clock back from 18:30, so that the approval happens at the moment given in
      // `APPROVED`. The two must match, or `paidWith` would assign late work to another month than
      // the service does.
      setClock('2027-04-02 09:00:00')
      return payMonth('2027-03')
    },
    // A day that March has already paid, a Sunday reported late and twice, and pieces that are still unpaid.
    '2027-04-03': async () => {
      await report(PACKER, '2027-03-30', 5)
      await report(IDLE, '2027-03-28', 5)
      await report(IDLE, '2027-03-28', 6)
      await report(PIECE, '2027-03-30', 100)
    },
    '2027-04-12': () => staff(CHANGED, { salary_type: 'daily', daily_salary: 230 }),
    '2027-04-14': () => staff(PACKER, { daily_salary: 250.5 }),
    '2027-04-16': () => staff('13800000004', { monthly_salary: 9300 }),
    '2027-04-18': async () => punch(PACKER, '2027-04-18', 10),
    // A night shift that starts in April counts as one shift.
    '2027-04-30': () => {
      setClock('2027-04-30 23:40:00')
      return report(PIECE, '2027-04-30', 10, '23:30')
    },
    '2027-04-20': async () => {
      // Days are looked up by key, so the order of the entries in this object has no effect.
      const income = { amount: 120.35, year: 2027, month: 4, description: '加班' }
      await boss('POST', '/salary/other-income/batch', { ...income, user_ids: [idOf(PIECE), idOf(IDLE)] })
      const [lent, amount] = [idOf(PIECE), 9000]
      write('advance', {
        factory_id: factoryId,
        user_id: lent,
        amount,
        deduct_month: '2027-04',
        status: 'approved',
      })
    },
    '2027-04-21': async () => {
      // Takes two of the April records of the piece worker: one is returned and earns nothing, the
      // other is split so that 7 pieces count as defective.
      const [first, second] = (await as(PIECE)('GET', '/factory/records?month=2027-04&pageSize=9')).data.list
      await boss('PUT', `/factory/records/${first.id}/quality`, { quality: 'returned' })
      await boss('POST', `/factory/records/${second.id}/quality-split`, { defective_qty: 7 })
    },
  })
  await enter('2027-05-01')
  setClock('2027-05-01 02:10:00')
  // Belongs to the shift that began on April 30 at 23:30, so it must not earn a second night
  // allowance, although its pieces are May work.
  await report(PIECE, '2027-05-01', 10, '02:00')
  setClock('2027-05-02 09:00:00')
  await payMonth('2027-04')
  await workThrough('2027-05', {
    '2027-05-03': async () => {
      await report(IDLE, '2027-04-30', 5)
      await report(PIECE, '2027-04-30', 50)
    },
    '2027-05-10': () => staff(CHANGED, { salary_type: 'piece' }),
    '2027-05-16': async () => {
      // Sets one price for all tiers on a Sunday, when nobody reports output, so no record carries
      // the date of the change itself.
      const prices = rows('tier').map(({ id }) => ({ tier_id: id, unit_price: DEARER }))
      const set = await boss('POST', '/salary-rate/tier-prices', { product_id: product.id, prices })
      expect(set.status).toBe(200)
    },
    '2027-05-18': () => report(PIECE, '2027-05-14', 33),
  })
  await enter('2027-06-01')
  setClock('2027-06-01 09:00:00')
  await payMonth('2027-05')
}, 120_000)
// Both connections are closed before the folder with the database is deleted.
afterAll(() => {
  vi.useRealTimers()
  raw.close()
  service.close()
  rmSync(folder, { recursive: true })
})

// ---- the second calculation

/** The month that pays for work of the given month that was reported at this moment. */
function paidWith(month: string, reportedAt: string): string {
  // Approval times are compared as text, which works because the format sorts by time. March work
  // reported on April 3 misses the approval of April 2, 09:00, so it moves to April, whose
  // approval on May 2 is still ahead. A month without an approval pays for its own work.
  const end = APPROVED.find(([each]) => each === month)?.[1]
  if (!end) return month
  return reportedAt < end ? month : paidWith(MONTHS[MONTHS.indexOf(month) + 1] ?? 'later', reportedAt)
}

/** Converts a decimal to whole ten-thousandths. */
const units = (value: unknown) => BigInt(Math.round(Number(value) * 10_000))
/** Quantity × factor × price × percent, rounded to whole fen at the end. */
function pieceFen({ quantity, weight_factor, quality, product_id, ...record }: Raw) {
  const tier = rows('tier_binding').find(({ user_id }) => user_id === record.user_id)!.tier_id
  // Records made from April on are priced independently by work date, so the 33 pieces of May 14
  // reported on May 18 still get the old price. Older records keep their stored price.
  const isNew = product_id === product.id && String(record.created_at) > '2027-04'
  const price = String(record.work_date) < '2027-05-16' ? listed.get(Number(tier)) : DEARER
  const unit_price = isNew ? price : record.unit_price
  // `??` below keeps the 0 of returned goods; other qualities fall through to the product's own
  // percentage.
  const share = { good: 100, returned: 0 }[String(quality)]
  const percent = share ?? Number(rows('product').find(({ id }) => id === product_id)!.defective_settle_pct)
  // Three factors in ten-thousandths make 10^12 per yuan, and the percentage supplies the step to
  // fen. For 40.5 pieces at 0.8765 the result is 3549.825, and adding half the divisor rounds it
  // to 3550 fen. BigInt keeps the product exact.
  const scaled = units(quantity) * (weight_factor ? units(weight_factor) : 10_000n) * units(unit_price)
  const fen = 10n ** 12n
  return Number((scaled * BigInt(percent) + fen / 2n) / fen)
}
const fenOf = (yuan: unknown) => Math.round(Number(yuan) * 100)

const DAILY: Record<string, [from: string, fen: number][]> = {
  [CHANGED]: [
    ['2027-04-12', 23_000],
    ['2027-05-10', 0],
  ],
  [PACKER]: [
    ['', 21_000],
    ['2027-04-14', 25_050],
  ],
  [IDLE]: [['', 21_000]],
}
/**
 * Entries are in ascending order, so the last one that has begun applies; an empty start date
 * matches every day. The person who changes gets 0 before April 12, 23,000 fen until May 9, then 0
 * again.
 */
const dayRate = (phone: unknown, day: string) =>
  DAILY[String(phone)]?.findLast(([from]) => from <= day)?.[1] ?? 0

const monthlyFen: Record<string, number> = { 吴志强: 850_000 }

/**
 * Sums fen per person and month under keys such as "7 2027-04". `earned` is the gross wage, `net`
 * is what remains after fines and advances.
 */
function expected() {
  const earned = new Map<string, number>()
  const add = (sums: Map<string, number>, id: number, month: string, fen: number) =>
    sums.set(`${id} ${month}`, (sums.get(`${id} ${month}`) ?? 0) + fen)
  const accounts = rows('account').filter(({ factory_id }) => factory_id === factoryId)
  const ours = (kind: string) => rows(kind).filter(({ factory_id }) => factory_id === factoryId)

  const seen = new Map<string, string>()
  const shifts = new Map<string, string>()
  for (const record of ours('output')) {
    const [id, day, reportedAt] = [
      Number(record.user_id),
      String(record.work_date),
      String(record.created_at),
    ]
    const paid = paidWith(day.slice(0, 7), reportedAt)
    const account = accounts.find((each) => each.id === id)!
    // A day with a day rate earns nothing by the piece; its wage is added once from `seen` further
    // down.
    if (!dayRate(account.phone, day)) add(earned, id, paid, pieceFen(record))
    // Keeps the earliest month that pays for the day. A March day already paid thus stays with
    // March when more output for it is reported in April, and two late reports for one Sunday give
    // one day wage.
    seen.set(`${id} ${day}`, [seen.get(`${id} ${day}`) ?? paid, paid].sort()[0]!)
    const time = String(record.work_time ?? '').slice(11)
    // Work until 06:00 belongs to the night before. Reports at 23:30 on April 30 and 02:00 on May
    // 1 share the key of April 30, so April pays 2,000 fen once.
    const night = time >= '22:00' ? day : time && time <= '06:00' ? dayBefore(day) : ''
    if (night) shifts.set(`${id} ${night}`, [shifts.get(`${id} ${night}`) ?? paid, paid].sort()[0]!)
  }
  for (const { user_id, punch_date, punch_in, created_at } of ours('attendance')) {
    if (!punch_in) continue
    const [key, month] = [`${user_id} ${punch_date}`, String(punch_date).slice(0, 7)]
    // The placeholder 'z' sorts after every month and after 'later', so it loses to the real value
    // if the day has no output.
    seen.set(key, [seen.get(key) ?? 'z', paidWith(month, String(created_at))].sort()[0]!)
  }
  for (const [key, month] of seen) {
    const [id, day] = key.split(' ') as [string, string]
    add(earned, Number(id), month, dayRate(accounts.find((each) => each.id === Number(id))?.phone, day))
  }
  for (const [key, month] of shifts) add(earned, Number(key.split(' ')[0]), month, 2_000)
  for (const { user_id, month, amount } of ours('other_income'))
    add(earned, Number(user_id), String(month), fenOf(amount))
  for (const { id, nickname, monthly_salary } of accounts)
    for (const month of monthly_salary ? MONTHS : []) {
      const salary = monthlyFen[String(nickname)] ?? fenOf(monthly_salary)
      // The manager had a raise on April 16, so each salary applies to half a month.
      const raised = nickname === '吴志强' && month >= '2027-04' ? 930_000 : salary
      const isHalf = nickname === '吴志强' && month === '2027-04'
      // For April this gives 425,000 + 465,000 = 890,000 fen.
      add(earned, id, month, isHalf ? 850_000 / 2 + 930_000 / 2 : raised)
    }

  // Copies the sums, so deductions leave `earned` untouched. Fines come first, because an advance
  // can take only what they leave.
  const net = new Map(earned)
  for (const { user_id, punch_date, fine_amount } of ours('attendance'))
    add(net, Number(user_id), String(punch_date).slice(0, 7), -fenOf(fine_amount))
  for (const { user_id, amount, deduct_month, status } of ours('advance')) {
    // Repaid advances count as well, since the service changes their status to 'deducted' once
    // nothing is left to repay.
    let left = /approved|deducted/.test(String(status)) ? fenOf(amount) : 0
    for (const month of MONTHS.filter((each) => each >= String(deduct_month))) {
      // Takes no more than the month's remaining wages and carries the rest forward. If 900,000
      // fen were owed and April had 300,000 left, April would fall to 0 and 600,000 would pass to
      // May.
      const deducted = Math.min(left, net.get(`${user_id} ${month}`) ?? 0)
      add(net, Number(user_id), month, -deducted)
      left -= deducted
    }
  }
  return { earned, net }
}
const dayBefore = (day: string) => {
  // Calculates in UTC, so daylight saving can't shift the date; day 0 rolls back into the previous
  // month.
  const before = new Date(`${day}T00:00:00Z`)
  before.setUTCDate(before.getUTCDate() - 1)
  return before.toISOString().slice(0, 10)
}

it('shows the same wages of a month on every screen', async () => {
  setClock('2027-06-01 12:00:00')
  for (const phone of [PIECE, PACKER]) {
    await report(phone, '2027-06-01', 12.5)
    const [request, id] = [as(phone), idOf(phone)]
    const get = async (path: string, who = request) => (await who('GET', path)).data
    // Covers the settled months April and May and the open month June, so both stored and freshly
    // calculated figures are compared.
    for (const month of [...MONTHS.slice(2), '2027-06']) {
      const isPaid = month !== '2027-06'
      const own = await get(`/salary/my-salary?month=${month}`)
      // Without this, screens that all show zero would count as agreeing.
      expect(own.actual).toBeGreaterThan(0)
      const { list } = await get(`/salary/report?month=${month}`, boss)
      const row = list.find(({ user_id }: Raw) => user_id === id)
      const days = await get(`/salary/report/daily?user_id=${id}&month=${month}`, boss)
      const bill = await get(`/bookkeeping/list?month=${month}`)
      const year = await get('/worker/annual?year=2027')
      const shownAmounts = {
        home: (await get(`/factory/salaries/preview?user_id=${id}&month=${month}`)).total_amount,
        report: row.piece_amount + row.bonus,
        days: days.daily.reduce((sum: number, { salary }: Raw) => sum + Number(salary), 0),
        ledger: bill.month_income,
        bill: (await get(`/bookkeeping/stats?month=${month}`)).breakdown.total,
        year: (await get('/independent/annual?year=2027')).income.by_month.find(
          (each: Raw) => each.month === month,
        ).amount,
        worker: isPaid ? year.income.by_month.find((each: Raw) => each.month === month).amount : own.actual,
      }
      const fen = Object.entries(shownAmounts).map(([name, yuan]) => [name, fenOf(yuan)])
      // The month is part of both sides only so that a failure shows which month it was. Comparing
      // whole fen removes the rounding noise of the decimal sums.
      expect([month, fen]).toEqual([month, fen.map(([name]) => [name, fenOf(own.actual)])])
      expect(row.actual).toBe(own.net_amount)
    }
  }
  // Relies on the two reports made in the loop above, which are dated today.
  const { today_value } = (await boss('GET', '/factory/dashboard')).data
  const todays = await Promise.all([PIECE, PACKER].map((phone) => as(phone)('GET', '/factory/records/today')))
  expect(fenOf(today_value)).toBe(todays.reduce((sum, { data }) => sum + fenOf(data.total_amount), 0))
})

it.each(MONTHS)('pays the wages of %s that a second calculation gives', async (month) => {
  const { earned, net } = expected()
  const { list } = (await boss('GET', `/factory/salaries?month=${month}`)).data
  const fenByName = (field: string) =>
    Object.fromEntries(list.map((row: Raw) => [String(row.name), fenOf(row[field])]))
  const names = new Map(rows('account').map(({ id, nickname }) => [id, String(nickname)]))
  const own = (sums: Map<string, number>) =>
    Object.fromEntries(
      [...sums]
        .filter(([key]) => key.endsWith(month) && earned.get(key))
        .map(([key, fen]) => [names.get(Number(key.split(' ')[0])), fen]),
    )
  expect(fenByName('total_amount')).toEqual(own(earned))
  expect(fenByName('net_amount')).toEqual(own(net))
})
