/*
 * Covers how a sign-in response becomes a session, which message a failed sign-in shows, and what
 * reaches the console. The error cases differ in HTTP status and text, because the status picks
 * the branch and the text then decides whether it can be shown.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { loginErrorText, logLoginFailure, normalizeLoginReply } from './signInReply'

describe('normalizeLoginReply', () => {
  const user = { id: 7 }
  // Every row passes 'held' as the current token. Only the bare user record takes it over: the
  // reply with an empty token has its id inside user, not at the top level, so it gives no
  // session.
  it.each([
    ['a token and a user', { token: 't', user }, { token: 't', user }],
    ['both inside data', { data: { token: 't', user } }, { token: 't', user }],
    ['a token inside data, without a user', { data: { token: 't' } }, { token: 't', user: {} }],
    ['a user under another name', { token: 't', userInfo: user }, { token: 't', user }],
    ['a user inside data', { token: 't', data: { userInfo: user } }, { token: 't', user }],
    ['a user record without a token', { id: 7 }, { token: 'held', user }],
    ['an identity without an account', { need_bind: true, bind_ticket: 'b' }, undefined],
    ['an empty token', { token: '', user }, undefined],
    ['nothing', null, undefined],
  ])('reads the session from a response with %s', (_, reply, session) =>
    expect(normalizeLoginReply(reply, 'held')).toEqual(session),
  )

  // The same record as above, but with no token to keep, so there is nothing to build a session
  // from.
  it('ignores a user record without a token while signed out', () => {
    expect(normalizeLoginReply({ id: 7 }, '')).toBeUndefined()
  })
})

describe('loginErrorText', () => {
  const otherwise = '登录失败，请检查账号密码'
  // An error without httpStatus counts as status 0 and gets a message about the connection. With a
  // 4xx status, a missing or technical text is replaced: 422 with 'Cannot read x of undefined'
  // gives the fallback, while 429 gives the text about waiting.
  it.each([
    ["the service's own message", new ApiError('账号或密码不正确', { httpStatus: 400 }), '账号或密码不正确'],
    ['a refusal without a message', new ApiError('网络错误', { httpStatus: 400 }), otherwise],
    [
      'a rate limit without a message',
      new ApiError('网络错误', { httpStatus: 429 }),
      '操作太频繁，请稍后再试',
    ],
    ['a response from another network', new ApiError('请求失败', { httpStatus: 400 }), '请求失败'],
    [
      'a refusal with a technical message',
      new ApiError('Cannot read x of undefined', { httpStatus: 422 }),
      otherwise,
    ],
    ['no response', new ApiError('网络错误，请检查网络后重试'), '网络错误，请检查网络后重试'],
    ['no response and no message', new ApiError(''), '网络连接失败，请检查网络后重试'],
    ['a fault of the service', new ApiError('服务繁忙', { httpStatus: 503 }), '服务繁忙'],
    ['a fault of the service without a message', new ApiError('', { httpStatus: 500 }), otherwise],
  ])('gives the right message for %s', (_, error, text) => expect(loginErrorText(error)).toBe(text))
})

describe('logLoginFailure', () => {
  afterEach(() => vi.restoreAllMocks())

  it('keeps the password out of the console', () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    // The extra body stands for request data attached to an error. The exact comparison below
    // fails if any such field is logged.
    const error = Object.assign(new ApiError('no', { httpStatus: 400, apiCode: 400 }), {
      body: { password: 'hush' },
    })
    logLoginFailure('[login]', error)
    expect(log.mock.calls).toEqual([['[login]', { message: 'no', status: 400, apiCode: 400 }]])
  })
})
