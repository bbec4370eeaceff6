import { afterEach, describe, expect, it, vi } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { loginErrorText, logLoginFailure, normalizeLoginReply } from './signInReply'

describe('normalizeLoginReply', () => {
  const user = { id: 7 }
  it.each([
    ['token and user', { token: 't', user }, { token: 't', user }],
    ['wrapped once more', { data: { token: 't', user } }, { token: 't', user }],
    ['wrapped, without a user', { data: { token: 't' } }, { token: 't', user: {} }],
    ['user under another name', { token: 't', userInfo: user }, { token: 't', user }],
    ['user inside data', { token: 't', data: { userInfo: user } }, { token: 't', user }],
    ['a bare user record', { id: 7 }, { token: 'held', user }],
    ['an identity without an account', { need_bind: true, bind_ticket: 'b' }, undefined],
    ['an empty token', { token: '', user }, undefined],
    ['nothing', null, undefined],
  ])('%s', (_, reply, session) => expect(normalizeLoginReply(reply, 'held')).toEqual(session))

  it('takes no bare user record while nobody is signed in', () => {
    expect(normalizeLoginReply({ id: 7 }, '')).toBeUndefined()
  })
})

describe('loginErrorText', () => {
  const otherwise = '登录失败，请检查账号密码'
  it.each([
    ["the service's own words", new ApiError('账号或密码不正确', { httpStatus: 400 }), '账号或密码不正确'],
    ['a refusal without words', new ApiError('网络错误', { httpStatus: 400 }), otherwise],
    ['a rate limit without words', new ApiError('网络错误', { httpStatus: 429 }), '操作太频繁，请稍后再试'],
    ['a page of somebody else’s network', new ApiError('请求失败', { httpStatus: 400 }), '请求失败'],
    [
      'a refusal in a programmer’s words',
      new ApiError('Cannot read x of undefined', { httpStatus: 422 }),
      otherwise,
    ],
    ['no answer', new ApiError('网络错误，请检查网络后重试'), '网络错误，请检查网络后重试'],
    ['no answer and no words', new ApiError(''), '网络连接失败，请检查网络后重试'],
    ['a fault of the service', new ApiError('服务繁忙', { httpStatus: 503 }), '服务繁忙'],
    ['a silent fault of the service', new ApiError('', { httpStatus: 500 }), otherwise],
  ])('%s', (_, error, text) => expect(loginErrorText(error)).toBe(text))
})

describe('logLoginFailure', () => {
  afterEach(() => vi.restoreAllMocks())

  it('keeps what was typed out of the console', () => {
    const log = vi.spyOn(console, 'warn').mockReturnValue()
    const error = Object.assign(new ApiError('no', { httpStatus: 400, apiCode: 400 }), {
      body: { password: 'hush' },
    })
    logLoginFailure('[login]', error)
    expect(log.mock.calls).toEqual([['[login]', { message: 'no', status: 400, apiCode: 400 }]])
  })
})
