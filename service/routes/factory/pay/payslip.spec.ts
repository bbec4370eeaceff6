/*
 * Renders payslips through a test service and compares their visible text with reports, statements
 * and hand-calculated wages. Each PDF is fetched over the API with a fresh login and reduced by
 * `textOf` to one string, in which `|` separates the pieces of text in the order they were
 * written. An expected text like `实发|¥…` therefore checks that a label is directly followed by its
 * amount. Tests with fixed amounts set the clock first and then hire their own worker, so that the
 * days paid for are known.
 */
import { inflateSync } from 'node:zlib'
import { beforeAll, expect, it } from 'vitest'
import { lastMonths } from '../../../clock'
import { anyKind, type Fields, type Kinds, openDatabase, type Row } from '../../../database'
import { demoPassword } from '../../../settings'
import { dataOf, serveTests, createTestService } from '../../../testService'

/**
 * The earlier of the last two months.
 */
const MONTH = lastMonths(2)[0]!

const { as, at, hire, service } = serveTests(beforeAll)
/**
 * The same account that `readSlip` logs in with.
 */
const boss = as('13800000002')

/**
 * Extracts the text of a PDF page. Its characters are glyph numbers, which a table in the font maps to text.
 */
function textOf(file: Buffer) {
  // In latin1 every byte is one character, so a match's index in the string is also its offset in
  // the buffer.
  const streams = [...file.toString('latin1').matchAll(/\nstream\n/g)].flatMap(({ index }) => {
    const begin = index + '\nstream\n'.length
    try {
      return [inflateSync(file.subarray(begin, file.indexOf('endstream', begin))).toString('latin1')]
    } catch {
      // Uncompressed parts contain no text.
      return []
    }
  })
  // The font's table lists ranges such as `<0000> <0002> [<0000> <0041> <0042>]`: the first number
  // belongs to the first entry, and each further entry to the next number, so here glyph 1 is A
  // and glyph 2 is B. The codes are big-endian UTF-16, but Node decodes only little-endian, hence
  // `swap16`.
  const table = streams.find((stream) => stream.includes('beginbfrange'))!
  const signs = [...table.matchAll(/<([0-9a-f]{4})> <[0-9a-f]{4}> \[([^\]]*)\]/g)].flatMap(([, from, list]) =>
    [...list!.matchAll(/<([0-9a-f]*)>/g)].map(
      ([, code], index) =>
        [parseInt(from!, 16) + index, Buffer.from(code!, 'hex').swap16().toString('utf16le')] as const,
    ),
  )
  // Each TJ operator shows one run of text, as hex strings with four digits per glyph. Spacing
  // numbers between the strings are skipped, and a glyph without an entry becomes `?`.
  const known = new Map(signs)
  return streams
    .flatMap((stream) => [...stream.matchAll(/\[([^\]]*)\] TJ/g)])
    .map(([, shown]) =>
      [...shown!.matchAll(/<([0-9a-f]+)>/g)]
        .flatMap(([, codes]) => codes!.match(/.{4}/g)!)
        .map((code) => known.get(parseInt(code, 16)) ?? '?')
        .join(''),
    )
    .join('|')
}

/**
 * Uses `fetch` because the answer is binary. With `from`, the file can come from another service
 * than the shared one.
 */
async function readPdf(phone: string, path: string, from = service()) {
  const login = { id: phone, password: demoPassword() }
  const { token } = (await from.request('POST', '/independent/login-by-id', login)).data
  const headers = { authorization: `Bearer ${token as string}` }
  const answer = await from.fetch(new Request(`http://localhost/api${path}`, { headers }))
  return textOf(Buffer.from(await answer.arrayBuffer()))
}
const readSlip = (userId: unknown, month: string) =>
  readPdf('13800000002', `/salary/payslip/by-user-pdf?user_id=${String(userId)}&month=${month}`)

it('shows the same amounts on each payslip as in the monthly report', async () => {
  const { list } = (await boss('GET', `/salary/report?month=${MONTH}`)).data
  expect(list.length).toBeGreaterThan(20)
  const yuan = (amount: unknown) => `¥${Number(amount).toLocaleString('en', { minimumFractionDigits: 2 })}`
  for (const { user_id, name, piece_amount, bonus, deduction, actual } of list as Fields[]) {
    const text = await readSlip(user_id, MONTH)
    // Added in whole fen, so that rounding errors of fractions can't make the texts differ.
    const earned = (Math.round(Number(piece_amount) * 100) + Math.round(Number(bonus) * 100)) / 100
    expect(text).toContain(String(name))
    expect(text).toContain(`应发合计|${yuan(earned)}`)
    expect(text).toContain(`实发|${yuan(actual)}`)
    // A section without lines has no heading, so the word must be missing if nothing was deducted.
    expect(text.includes('扣款')).toBe(Number(deduction) > 0)
  }
})

it('shows one month after a raise, and the number of days for a worker who joined later', async () => {
  at('2035-04-01 08:00')
  const { id } = await hire(boss, { monthly_salary: 6000 })
  at('2035-04-16 08:00')
  await boss('PUT', `/factory/wages/${id}`, { monthly_salary: 7000 })
  // April has 30 days: 15 at 6000 / 30 give 3000, and 15 at 7000 / 30 give 3500. The two parts
  // cover the whole month together, so it counts as one month.
  expect(await readSlip(id, '2035-04')).toContain('月薪|1 个月|¥6,500.00')
  const later = await hire(boss, { monthly_salary: 6000 })
  // From the 16th to the 30th are 15 days, and 6000 × 15 / 30 is 3000.
  expect(await readSlip(later.id, '2035-04')).toContain('月薪|15 天|¥3,000.00')
})

it('shows unpaid leave that reduced a salary', async () => {
  at('2035-05-01 08:00')
  const { id, request } = await hire(boss, { monthly_salary: 6200 })
  const leave = { type: '事假', start_date: '2035-05-07', end_date: '2035-05-08' }
  const { id: leaveId } = await dataOf(request('POST', '/attendance/leave', leave))
  await dataOf(boss('POST', `/attendance/leave/${leaveId}/approve`, { status: 'approved' }))
  const paidFor = '月薪（请假 2 天已扣）'
  // May has 31 days, so a day is worth 6200 / 31 = 200, and two days of leave leave 5800.
  expect(await readSlip(id, '2035-05')).toContain(`${paidFor}|1 个月|¥5,800.00`)
  await dataOf(boss('POST', '/factory/salaries/generate', { month: '2035-05' }))
  const { list } = await dataOf(request('GET', '/factory/salaries?month=2035-05'))
  expect(list).toMatchObject([{ leave_days: 2, total_amount: 5800 }])
  // The daily report has to use the same words as the payslip.
  const { daily } = await dataOf(request('GET', '/salary/report/daily?month=2035-05'))
  expect(daily).toMatchObject([{ beside: [paidFor], salary: 5800 }])
})

it('shows rejected pieces separately, so that the amount can be verified', async () => {
  at('2035-04-20 08:00')
  const { id, request } = await hire(boss)
  const product = { name: '门板', unit: '张', unit_price: 12 }
  const { id: product_id } = await dataOf(boss('POST', '/factory/products', product))
  const made = await dataOf(request('POST', '/factory/records', { product_id, quantity: 32 }))
  await dataOf(boss('POST', `/factory/records/${made.id}/quality-split`, { defective_qty: 3 }))
  // 32 − 3 = 29 good pieces × 12 give 348. The rejected ones are paid at 0, since the product has
  // no percentage for defective output. Each line of the detail is a piece of text of its own.
  expect(await readSlip(id, '2035-04')).toContain('门板|共 32 张|29 张 × ¥12.00|次品 3 张，计 ¥0.00|¥348.00')
})

it('gives detailed payslips of a former factory, or says that only the total was kept', async () => {
  const [phone, worker] = ['13800000001', as('13800000001')]
  const [last] = (await dataOf(worker('GET', '/salary/past'))).list
  expect([last.work_days > 20, last.piece_amount]).toEqual([true, last.actual])
  const path = `/salary/past/payslip-pdf?month=${last.month}&factory_id=${last.factory_id}`
  expect(await readPdf(phone, path)).toContain('冲压垫片')

  // Turns a copy of the data into a statement of which only the totals remain: its stored lines
  // are deleted and its detailed fields emptied. A second service then runs on that data.
  const db = openDatabase(service().copy())
  const where = { factory_id: last.factory_id as number, salary_month: last.month as string }
  for (const { id } of db.find('paid_lines', where)) db.remove('paid_lines', id)
  const [{ id }] = db.find('salary', where) as [Row<Kinds['salary']>]
  db.change(anyKind('salary'), id, { extras: undefined, work_days: undefined, piece_amount: undefined })
  const old = createTestService(db.copy())
  db.close()
  expect(await readPdf(phone, path, old)).toMatch(/只留下了总额.*实发\|¥/)
  const { list } = await dataOf((await old.as(phone))('GET', '/salary/past'))
  expect(list[0]).toMatchObject({ only_total: true, actual: last.actual, net_amount: last.net_amount })
  old.close()
})
