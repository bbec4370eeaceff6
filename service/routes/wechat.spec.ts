import { afterEach, expect, it, vi } from 'vitest'
import { createService } from '../app'

type Answer = { code: number; bindingTicket?: string; token?: string }

const service = createService({ file: ':memory:' })
afterEach(() => void vi.unstubAllEnvs())

async function call(method: string, path: string, body?: object, token = ''): Promise<Answer> {
  const headers = { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) }
  const request = new Request(`http://local/api${path}`, { method, headers, body: JSON.stringify(body) })
  const answer = (await (await service.fetch(request)).json()) as {
    code: number
    data: Record<string, string>
  }
  return { code: answer.code, ...answer.data }
}

it('signs page addresses only when it holds WeChat credentials', async () => {
  const path = '/wechat/signature?url=https%3A%2F%2Fkelvra.example%2Fhome'
  expect(await call('GET', path)).toEqual({ code: 0, configured: false })
  vi.stubEnv('WECHAT_APP_ID', 'wx1')
  vi.stubEnv('WECHAT_JSAPI_TICKET', 'ticket')
  expect(await call('GET', path)).toMatchObject({
    configured: true,
    appId: 'wx1',
    signature: expect.stringMatching(/^[0-9a-f]{40}$/),
  })
})

it('links a WeCom identity once, then signs it in', async () => {
  expect(await call('GET', '/wecom/oauth-login?code=wu')).toHaveProperty('message')
  vi.stubEnv('WECOM_LOGIN', 'on')
  const { bindingTicket } = await call('GET', '/wecom/oauth-login?code=wu')
  const { token } = await call('POST', '/independent/login-by-id', {
    id: '13800000001',
    password: 'Kelvra2027',
  })
  expect(await call('POST', '/wecom/bind', { bindingTicket })).toMatchObject({ code: 401 })
  expect(await call('POST', '/wecom/bind', { bindingTicket }, token)).toMatchObject({ code: 0 })
  expect(await call('POST', '/wecom/bind', { bindingTicket }, token)).toMatchObject({ code: 400 })
  expect(await call('GET', '/wecom/oauth-login?code=wu')).toMatchObject({ user: { phone: '13800000001' } })
})
