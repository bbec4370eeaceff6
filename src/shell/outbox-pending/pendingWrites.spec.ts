/*
 * Checks the texts and retry rules for writes waiting in the outbox. Most cases pass small made-up
 * items to pure functions, but one test searches the app's own source code for outbox domains, so
 * a new form can make it fail until its domain has a name.
 */
import { expect, it } from 'vitest'
import type { OutboxItem } from '@/core/outbox/outbox'
import { isRetriedWithAll, isRetryable, retryAllText, waitReason, writeTitle } from './pendingWrites'

/**
 * 6 January, as months count from 0. The data uses other days, so "1月6日" in a title shows that the
 * day of entry was used.
 */
const entered = new Date(2026, 0, 6).getTime()

// The first matching pattern names a write, so `arap.sales-receivables.receive` is "销采" and not
// "账款". The equipment edit changes only `model`, so its purchase date is ignored and the day of
// entry is shown, while its unchanged name still serves as the subject.
it.each<[domain: string, data: object, title: string, more?: Partial<OutboxItem>]>([
  ['independent.overtime', { work_date: '2026-01-05', amount_cents: 8880 }, '加班 · 1月5日 · ¥88.80元'],
  ['independent.leave', { start_date: '2026-01-05', type: '病假' }, '请假 · 1月5日 · 病假'],
  ['independent.attendance', { work_date: '2026-01-05', status: 'rest' }, '出勤 · 1月5日 · 休息'],
  [
    'independent.piece',
    { product_id: 7, work_date: '2026-01-05', quantity: 10 },
    '计件 · 1月5日 · 轴套精车 10件 · ¥26.00元',
    { summary: '轴套精车 10件 · ¥26.00元' },
  ],
  ['independent.payment', { payment_date: '2026-01-05', amount_cents: 45000 }, '收款 · 1月5日 · ¥450.00元'],
  ['bookkeeping.expense', { date: '2026-01-05', amount: 12.5 }, '记账 · 1月5日 · ¥12.50元'],
  ['salary-tiers.prices.update', { prices: [] }, '工资档 · 1月6日'],
  ['arap.sales-receivables.receive', { amount: 3 }, '销采 · 1月6日 · ¥3.00元'],
  ['arap.other', {}, '账款 · 1月6日'],
  ['borrowing-requests.approve', { status: 'approved' }, '借支 · 1月6日 · 同意'],
  [
    'equipment.update',
    { name: '冲床', model: 'B', purchase_date: '2023-01-04', expected_snapshot: { model: 'A' } },
    '设备 · 1月6日 · 冲床',
    { payload: { method: 'put', url: '/a' } },
  ],
  ['other.create', { name: 'N' }, '其它 · 1月6日 · N'],
  ['', {}, '其它 · 1月6日'],
])('lists a write of %s with %j as %s', (domain, data, title, more) =>
  expect(
    writeTitle({
      domain,
      createdAt: entered,
      ...more,
      payload: { method: 'post', url: '/a', ...more?.payload, data },
    } as OutboxItem),
  ).toBe(title),
)

/** The source files, to find the outbox domains of all forms. */
const sources = import.meta.glob<string>('/src/**/*.{ts,vue}', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * Finds only domains written as a single-quoted literal with a dot, as the first argument of the
 * call. A domain passed in a variable escapes this check.
 */
const OUTBOX_DOMAIN = /outbox(?:Series)?(?:\.\w+)?(?:<[^(]*>)?\(\s*'([\w.-]+\.[\w.-]+)'/g
const domains = Object.entries(sources)
  .filter(([path]) => !path.includes('.spec.'))
  .flatMap(([, source]) => [...source.matchAll(OUTBOX_DOMAIN)].map(([, domain]) => domain!))

it('has a name for every kind of write that can wait in the outbox', () => {
  // Without this, a pattern that no longer matches anything would leave the next check with an
  // empty list, and it would pass. Repeated domains count each time.
  expect(domains.length).toBeGreaterThan(90)
  const nameless = domains.filter((domain) =>
    writeTitle({ domain, payload: {}, createdAt: entered } as OutboxItem).startsWith('其它'),
  )
  expect(nameless).toEqual([])
})

it.each([
  [{ retries: 3 }, '已重试 3 次'],
  [{ retries: 3, lastError: '没有网络' }, '没有网络'],
  [{ retries: 0 }, ''],
])('gives %j the reason "%s"', (item, reason) => expect(waitReason(item as OutboxItem)).toBe(reason))

it.each([
  [2, 0, '已同步 2 条'],
  [2, 1, '成功 2，失败 1'],
  [0, 1, '重试仍失败'],
  [0, 0, '无可重试项'],
])('reports %i sent and %i failed writes as "%s"', (done, failed, text) =>
  expect(retryAllText(done, failed)).toBe(text),
)

it('excludes a team report from "retry all" when a colleague may have sent it already', () => {
  const conflict = { server: { reports: 1 }, client: null, message: '王芳已为全组报过' }
  const payload = { method: 'post', url: '/factory/records/group-report' }
  const item = {
    domain: 'records.group-report',
    payload,
    status: 'failed',
    conflict,
  } as unknown as OutboxItem
  // The user may still send the report alone, after deciding whether it is the same batch. Without
  // the conflict, "retry all" includes it again.
  expect([isRetryable(item), isRetriedWithAll(item)]).toEqual([true, false])
  expect(isRetriedWithAll({ ...item, conflict: null })).toBe(true)
})
