/*
 * Checks a month's statements from summary to payment, with fake services. Counts are normalized
 * first, and the label and the offered actions follow from them; ids are filtered before approval.
 * The steps return failures instead of throwing them, so the tests compare `ok` and the message. A
 * step succeeds only if the reply confirms it.
 */
import { describe, expect, it, vi } from 'vitest'
import { ApiError } from '@/core/http/errors'
import {
  approvableStatementIds,
  approveMonthStatements,
  canGenerateStatements,
  resultIfDoneElsewhere,
  generateMonthStatements,
  isHeldUpByExcluded,
  markMonthPaid,
  normalizeStatementSummary as normalize,
  sanitizeApprovalIds,
  statementStatusText,
} from './monthRun'

const month = '2026-12'

// The order of the checks decides the label: the partly paid month also has 2 approved statements,
// but partial payment is tested first. With can_approve alone, no statement is counted as open, so
// the label has no number.
it.each([
  ['nothing yet', {}, false, '暂无工资单'],
  ['generated', { total: 3, calculated: 2, reviewed: 1 }, false, '待审核批准（3 条）'],
  ['only pending, as the service says', { total: 1, can_approve: true }, false, '待审核批准'],
  ['counts as text, and no flags', { approved: '3' }, false, '已批准·待发放'],
  ['partly paid', { total: 3, partially_paid: 1, approved: 2 }, false, '部分已发放'],
  ['all paid according to the counts', { total: 3, paid: 3 }, false, '已发放'],
  ['paid', { total: 3, paid: 3 }, true, '已发放'],
  ['in no known state', { total: 1, other: 1 }, false, '待处理'],
])('the label of a month’s state: %s', (_, summary, paid, text) => {
  expect(statementStatusText(normalize(summary, paid), paid)).toBe(text)
})

it('offers payment when everything is approved, unless the service says otherwise', () => {
  expect(normalize({ total: 3, approved: 3 }).can_mark_paid).toBe(true)
  expect(normalize({ total: 3, approved: 2, calculated: 1 }).can_mark_paid).toBe(false)
  expect(normalize({ total: 3, approved: 3 }, true).can_mark_paid).toBe(false)
  // A flag sent by the service wins over the one derived from the counts.
  expect(normalize({ total: 3, approved: 3, can_mark_paid: false }).can_mark_paid).toBe(false)
  expect([canGenerateStatements(normalize({})), canGenerateStatements(normalize({ total: 1 }))]).toEqual([
    true,
    false,
  ])
})

it('approves only valid pending statements, each once', () => {
  // The first three become the same number 12. Null turns into 0 and 'x' into NaN, so both fail
  // the test for positive integers, and 675 is on the excluded list.
  expect(sanitizeApprovalIds(['12', 12, 12.0, 0, -4, 1.5, 'x', null, 675, 9])).toEqual([12, 9])
  const rows = [
    { id: 21, status: ' calculated ' },
    { id: 1021, status: 'pending' },
    { id: 22, status: 'approved' },
    { id: 20, status: 'pending' },
  ]
  expect(approvableStatementIds(rows)).toEqual([21, 20])
  expect(isHeldUpByExcluded(rows)).toBe(false)
  // Row 1021 is pending but excluded, and 22 is already approved, so nothing is left that could be
  // approved.
  expect(isHeldUpByExcluded([rows[1]!, rows[2]!])).toBe(true)
})

it('reports a month that another user has already approved or paid', () => {
  const rows = (...states: string[]) => states.map((status, id) => ({ id: id + 1, status }))
  const messageFor = (...states: string[]) => resultIfDoneElsewhere(month, rows(...states))?.message
  // One calculated row is enough for undefined. A mix of approved and paid counts as approved,
  // since paid needs every row.
  expect([
    messageFor(),
    messageFor('approved', 'calculated'),
    messageFor('approved', 'paid'),
    messageFor('paid', 'paid'),
  ]).toEqual([undefined, undefined, '2026-12 工资单已经批准', '2026-12 工资已经发放'])
})

describe('the result of a step', () => {
  const answers = <T>(response: T) => vi.fn(() => Promise.resolve(response))

  // A count inside `data` takes precedence, so 4 is reported although the outer count is 0.
  it.each([
    [{ count: 4 }, true, '2026-12 已生成 4 条工资单，请审核批准'],
    [{ data: { count: 4 }, count: 0 }, true, '2026-12 已生成 4 条工资单，请审核批准'],
    [{ count: 0 }, false, '该月没有可生成工资的在职员工或有效收入'],
  ])('generated: %j', async (response, ok, message) => {
    const generateApi = answers(response)
    expect(await generateMonthStatements({ month, generateApi })).toMatchObject({ ok, message })
    const [, { idempotencyKey }] = generateApi.mock.lastCall as unknown as [
      object,
      { idempotencyKey: string },
    ]
    // The default key ends in the current time, so a retry that must repeat a request has to pass
    // the earlier key itself.
    expect(idempotencyKey).toMatch(/^salary\.generate:2026-12:\d+$/)
  })

  // A count alone doesn't confirm approval; `approved` or `already` has to be true.
  it.each([
    [{ approved: true, count: 2 }, true, '2026-12 已批准 2 条'],
    [{ already: true, count: 0 }, true, '2026-12 工资单已是批准状态'],
    [{ count: 2 }, false, '服务器未确认工资已批准'],
  ])('approved: %j', async (response, ok, message) => {
    const approveApi = answers(response)
    const ids = [7, 675, 5]
    expect(await approveMonthStatements({ month, ids, approveApi })).toMatchObject({ ok, message })
    // The excluded 675 is missing from both the body and the key. The key keeps the order of the
    // ids, so 5,7 would make a different one.
    expect(approveApi).toHaveBeenCalledWith(
      { ids: [7, 5] },
      { idempotencyKey: 'salary.report.approve:2026-12:7,5', quiet: true },
    )
  })

  // A null amount is shown as unknown, not as 0, and the payment still counts as done.
  it.each([
    [{ paid: true, paid_amount: 1234.5 }, true, '2026-12 已发放 ¥1234.50 元'],
    [{ paid: true, paid_amount: null }, true, '2026-12 已发放 ¥-- 元'],
    [{ paid_amount: 5 }, false, '服务器未确认工资已发放'],
  ])('paid: %j', async (response, ok, message) => {
    expect(await markMonthPaid({ month, payApi: answers(response) })).toMatchObject({ ok, message })
  })

  it('marks a payment without a response as noResponse, but not a refused one', async () => {
    const fails = (failure: ApiError) => markMonthPaid({ month, payApi: () => Promise.reject(failure) })
    // Without an answer the payment may have gone through, which `noResponse` tells the caller; a
    // response with status 400 settles that it was refused.
    const lost = new ApiError('网络错误', { httpStatus: 0, isTransportError: true })
    expect(await fails(lost)).toMatchObject({ ok: false, noResponse: true })
    const refusal = new ApiError('还有工资单未批准', { httpStatus: 400, response: { status: 400, data: {} } })
    expect(await fails(refusal)).toEqual({ ok: false, noResponse: false, message: '还有工资单未批准' })
  })
})
