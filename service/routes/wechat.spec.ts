/*
 * Tests signing page addresses for WeChat and linking a WeCom identity to an account. Both tests
 * share one service, and switch features on through environment variables that are reset after
 * each test.
 */
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { createTestService } from '../testService'

const service = createTestService()
afterEach(() => void vi.unstubAllEnvs())
afterAll(() => service.close())

it('signs page URLs only if WeChat credentials are configured', async () => {
  const sign = async () =>
    (await service.request('GET', '/wechat/signature?url=https%3A%2F%2Fkelvra.example%2Fhome')).data
  // Must run before the variables are set: the same request is then repeated to show that the
  // settings are read anew each time.
  expect(await sign()).toEqual({ configured: false })
  vi.stubEnv('WECHAT_APP_ID', 'wx1')
  vi.stubEnv('WECHAT_JSAPI_TICKET', 'ticket')
  const signature = expect.stringMatching(/^[0-9a-f]{40}$/)
  expect(await sign()).toMatchObject({ configured: true, appId: 'wx1', signature })
})

it('links a WeCom identity only once, and then signs in with it', async () => {
  const signIn = async () => (await service.request('GET', '/wecom/oauth-login?code=wu')).data
  expect(await signIn()).toHaveProperty('message')
  vi.stubEnv('WECOM_LOGIN', 'on')
  const { bindingTicket } = await signIn()
  const worker = await service.as('13800000001')
  // The order matters. The attempt without signing in gets 401 and leaves the ticket usable, the
  // worker's first one redeems it, and the repetition fails with 400.
  const tries = [
    await service.request('POST', '/wecom/bind', { bindingTicket }),
    await worker('POST', '/wecom/bind', { bindingTicket }),
    await worker('POST', '/wecom/bind', { bindingTicket }),
  ]
  expect(tries.map(({ status }) => status)).toEqual([401, 200, 400])
  expect(await signIn()).toMatchObject({ user: { phone: '13800000001' } })
})
