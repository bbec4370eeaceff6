/*
 * Tests who may change an anomaly, which idempotency key each change sends, and how source records
 * are linked and shown. Only httpClient.post is replaced, so updates still run through the API
 * layer and the mock records the options they end up with.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { httpClient } from '@/core/http/client'
import { ANOMALY_HANDLER_ROLES, type ProductionAnomaly } from '@/core/model/reports/anomalies'
import { factText, resolveAnomalySourceTarget, useProductionAnomalies } from './useProductionAnomalies'

/**
 * The anomaly's own id differs from the id of its source record; without the latter there is
 * nothing to link to.
 */
const about = (type: string, id?: string): ProductionAnomaly => ({ id: `${type}-7`, source: { type, id } })
const check = about('quality_check', '7')

const post = vi.fn<(url: string, body: unknown, options: { idempotencyKey: string }) => Promise<unknown>>()
const keys = () => post.mock.calls.map(([, , { idempotencyKey }]) => idempotencyKey)
beforeEach(() => {
  // The mock is shared by the tests, so its recorded calls and prepared answers are cleared before
  // each one.
  post.mockReset().mockResolvedValue({})
  vi.spyOn(httpClient, 'post').mockImplementation(post as typeof httpClient.post)
})
afterEach(() => vi.restoreAllMocks())

const asRole = (role: string) =>
  useProductionAnomalies({ factoryRole: () => role, refreshProductionContext: async () => {} })

it('reuses the idempotency key for a retry, but not after the opposite change', async () => {
  const { updateAnomaly, anomalyActionErrorById } = asRole('boss')
  // Only the first request fails; later ones get the default answer.
  post.mockRejectedValueOnce(new Error('网络错误'))
  await updateAnomaly(check, 'in_progress')
  expect(anomalyActionErrorById[check.id]).toBe('网络错误')
  // The first call marks the anomaly as loading before it awaits anything, so the second returns
  // without sending a request.
  await Promise.all([updateAnomaly(check, 'in_progress'), updateAnomaly(check, 'resolved')])
  expect(anomalyActionErrorById[check.id]).toBe('')
  await updateAnomaly(check, 'resolved')
  // Repeating a successful change still reuses its key, because only success of the opposite
  // change deletes it.
  await updateAnomaly(check, 'resolved')
  await updateAnomaly(check, 'in_progress')
  const [failed, begun, resolved, again, begunAgain, ...more] = keys()
  // Five requests are sent with keys A, A, B, B, C; the empty rest shows that the blocked call
  // sent none.
  expect([failed, resolved, more]).toEqual([begun, again, []])
  expect(new Set([begun, resolved, begunAgain]).size).toBe(3)
})

it.each([
  ['boss', Object.keys(ANOMALY_HANDLER_ROLES)],
  ['finance', ['salary_review', 'purchase_payable_overdue', 'sales_receivable_overdue']],
  ['director', []],
  ['admin', []],
])('lets a %s handle the anomalies of that role', (role, types) => {
  const { canHandleAnomaly } = asRole(role)
  expect(Object.keys(ANOMALY_HANDLER_ROLES).filter((type) => canHandleAnomaly(about(type)))).toEqual(types)
  // A type without listed roles is left to the boss.
  expect(canHandleAnomaly(about('constructor'))).toBe(role === 'boss')
})

it('links an anomaly only to a known source record, and shows the filled fields of that record', () => {
  // In order: a type without a page, a source without an id, and a name that objects inherit.
  const nowhere = [about('public_api_error', '7'), about('quality_check'), about('constructor', '7')]
  expect(nowhere.map(resolveAnomalySourceTarget)).toEqual([null, null, null])
  expect(resolveAnomalySourceTarget(check)).toEqual({ path: '/factory/quality', query: { checkId: '7' } })
  // Zero counts as a filled field; null and empty text don't.
  expect(factText({ 产品: '合页', 备注: '', 结果: null, 不良: 0 })).toBe('产品: 合页\n不良: 0')
  expect(factText({ 备注: '' })).toBe('原始记录暂无可显示字段')
})
