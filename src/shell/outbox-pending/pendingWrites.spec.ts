import { expect, it } from 'vitest'
import type { OutboxItem } from '@/core/outbox/outbox'
import { domainLabel, retryAllText, writeDetail } from './pendingWrites'

it.each([
  ['records.submit', '报工'],
  ['salary-tiers.prices.update', '工资档'],
  ['arap.sales-receivables.receive', '销采'],
  ['arap.other', '账款'],
  ['equipment.create', 'equipment.create'],
  ['', '其它'],
])('a write of %s is listed as %s', (domain, label) => expect(domainLabel(domain)).toBe(label))

it.each([
  [{ domain: 'records.submit', retries: 3 }, 'records.submit · 已重试 3 次'],
  [{ domain: 'records.submit', retries: 3, lastError: '没有网络' }, 'records.submit · 没有网络'],
  [{ domain: '', retries: 0, idempotencyKey: 'k' }, 'k'],
])('%j is told as "%s"', (item, text) => expect(writeDetail(item as OutboxItem)).toBe(text))

it.each([
  [2, 0, '已同步 2 条'],
  [2, 1, '成功 2，失败 1'],
  [0, 1, '重试仍失败'],
  [0, 0, '无可重试项'],
])('%i sent and %i failed: %s', (done, failed, text) => expect(retryAllText(done, failed)).toBe(text))
