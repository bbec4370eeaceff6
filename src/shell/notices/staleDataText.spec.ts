/*
 * Checks how the age of a copy and the reason for a failure are joined into one sentence, seen
 * from a fixed moment so that the result doesn't depend on today's date.
 */
import { expect, it } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { staleDataText } from './staleDataText'

const NO_CONNECTION = new ApiError('网络错误', { isTransportError: true })
const MAINTENANCE = new ApiError('系统维护', {
  httpStatus: 503,
  response: { status: 503, data: { code: 503, message: '系统维护中，预计 14:00 恢复。' } },
})

// Data from the same day shows only its time, older data also its date. The full stop of the
// maintenance message has to go, because the sentence continues.
it.each([
  ['2027-01-02T14:05', false, undefined, '网络不稳，这是 14:05 的数据'],
  ['2027-01-01T23:50', true, undefined, '网络不稳，这是 1月1日 23:50 的数据，之后记的还没算进来'],
  ['2027-01-02T14:05', false, NO_CONNECTION, '网络不稳，这是 14:05 的数据，有些内容没有加载出来'],
  ['', false, NO_CONNECTION, '网络不稳，有些内容没有加载出来'],
  ['', false, MAINTENANCE, '系统维护中，预计 14:00 恢复，有些内容没有加载出来'],
  ['', false, undefined, ''],
])(
  'describes data of "%s", lacking later entries: %s, after the failure: %s',
  (moment, isOutdated, failure, text) => {
    const copy = moment ? { at: Date.parse(moment), isOutdated } : undefined
    expect(staleDataText(copy, failure, new Date('2027-01-02T18:00'))).toBe(text)
  },
)
