/*
 * Checks which failed writes `countUnsent` counts, using a client that fails as if offline.
 */
import { expect, it } from 'vitest'
import type { HttpClient } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { outboxRequest } from '@/core/outbox/outbox'
import { countUnsent } from './signOut'

it('counts entries that are not uploaded, but not announcements marked as read', async () => {
  const lost = new ApiError('', { isTransportError: true, httpStatus: 0 })
  const http = { request: () => Promise.reject(lost) } as unknown as HttpClient
  // The failed request rejects even if its entry is kept, so the error is ignored here.
  const enter = (domain: string) => outboxRequest({ domain, url: '/a', http }).catch(() => undefined)
  await enter('announce.mark-read')
  expect(await countUnsent()).toBe(0)
  await enter('records.submit')
  // Both writes have failed by now, yet the count is 1, not 2.
  expect(await countUnsent()).toBe(1)
})
