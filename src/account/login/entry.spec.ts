/*
 * Pins down the checks made before a sign-in request and the reading of the reply to a request for
 * a code. Both are pure functions, so each row is just an input and the text that the user sees.
 */
import { describe, expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { entryFaults, type LoginEntry, type LoginMode, smsRefusal } from './entry'

describe('entryFaults', () => {
  // Each entry is laid over empty fields. Passwords are checked only for being empty and codes
  // only for their length, so a single space and '12345x' both pass.
  it.each<[LoginMode, Partial<LoginEntry>, string | undefined]>([
    ['password', {}, '请输入KelvraID或手机号'],
    ['password', { account: '12' }, '请输入密码'],
    ['password', { account: '12', password: ' ' }, undefined],
    ['sms', {}, '请输入手机号'],
    ['sms', { account: '23800000001', code: '123456' }, '手机号格式不正确'],
    ['sms', { account: '13800000001', code: '12345' }, '请输入6位验证码'],
    ['sms', { account: '13800000001', code: '12345x' }, undefined],
  ])('finds in the mode %s with %o: %s', (mode, entry, text) => {
    expect(faultIn(entryFaults(mode, { account: '', password: '', code: '', ...entry }))?.text).toBe(text)
  })
})

// A code in the response decides before success does; without one, only success: false counts as a
// refusal.
it.each([
  [{}, undefined],
  [{ code: 200 }, undefined],
  [{ code: 0, success: true }, undefined],
  [{ code: 429, message: '请求太频繁' }, '请求太频繁'],
  [{ success: false, message: '号码已停用' }, '号码已停用'],
  [{ success: false }, '发送失败'],
  [null, '发送失败'],
  ['ok', '发送失败'],
])('reads from the response %o why no code was sent: %s', (response, refusal) =>
  expect(smsRefusal(response)).toBe(refusal),
)
