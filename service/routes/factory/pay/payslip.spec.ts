import { inflateSync } from 'node:zlib'
import { beforeAll, expect, it } from 'vitest'
import { lastMonths } from '../../../clock'
import type { Fields } from '../../../database'
import { demoPassword } from '../../../settings'
import { serveTests } from '../../../tryService'

const MONTH = lastMonths(2)[0]!

const { as, at, hire, service } = serveTests(beforeAll)
const boss = as('13800000002')

/** What stands on a page: its signs are numbers into the font, which tells in a table of its own what they mean. */
function textOf(file: Buffer) {
  const streams = [...file.toString('latin1').matchAll(/\nstream\n/g)].flatMap(({ index }) => {
    const begin = index + '\nstream\n'.length
    try {
      return [inflateSync(file.subarray(begin, file.indexOf('endstream', begin))).toString('latin1')]
    } catch {
      // A part that isn't packed holds no text.
      return []
    }
  })
  const table = streams.find((stream) => stream.includes('beginbfrange'))!
  const signs = [...table.matchAll(/<([0-9a-f]{4})> <[0-9a-f]{4}> \[([^\]]*)\]/g)].flatMap(([, from, list]) =>
    [...list!.matchAll(/<([0-9a-f]*)>/g)].map(
      ([, code], index) =>
        [parseInt(from!, 16) + index, Buffer.from(code!, 'hex').swap16().toString('utf16le')] as const,
    ),
  )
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

async function readSlip(userId: unknown, month: string) {
  const login = { id: '13800000002', password: demoPassword() }
  const { token } = (await service().request('POST', '/independent/login-by-id', login)).data
  const path = `/api/salary/payslip/by-user-pdf?user_id=${String(userId)}&month=${month}`
  const headers = { authorization: `Bearer ${token as string}` }
  const answer = await service().fetch(new Request(`http://localhost${path}`, { headers }))
  return textOf(Buffer.from(await answer.arrayBuffer()))
}

it('everybody’s payslip says what the month’s report says, to the fen', async () => {
  const { list } = (await boss('GET', `/salary/report?month=${MONTH}`)).data
  expect(list.length).toBeGreaterThan(20)
  const yuan = (amount: unknown) => `¥${Number(amount).toLocaleString('en', { minimumFractionDigits: 2 })}`
  for (const { user_id, name, piece_amount, bonus, deduction, actual } of list as Fields[]) {
    const text = await readSlip(user_id, MONTH)
    const earned = (Math.round(Number(piece_amount) * 100) + Math.round(Number(bonus) * 100)) / 100
    expect(text).toContain(String(name))
    expect(text).toContain(`应发合计|${yuan(earned)}`)
    expect(text).toContain(`实发|${yuan(actual)}`)
    expect(text.includes('扣款')).toBe(Number(deduction) > 0)
  }
})

it('a raise within the month makes no second month of it, and who came later is paid for his days', async () => {
  at('2027-04-01 08:00')
  const { id } = await hire(boss, { monthly_salary: 6000 })
  at('2027-04-16 08:00')
  await boss('PUT', `/factory/wages/${id}`, { monthly_salary: 7000 })
  expect(await readSlip(id, '2027-04')).toContain('月薪|1 个月|¥6,500.00')
  const later = await hire(boss, { monthly_salary: 6000 })
  expect(await readSlip(later.id, '2027-04')).toContain('月薪|15 天|¥3,000.00')
})
