import { expect, it, vi } from 'vitest'
import { isKnownWrite } from './changes'
import { forgetStores } from './stores/defineStore'

type Operation = (...args: unknown[]) => Promise<unknown>
type Facade = Record<string, Operation | Record<string, Operation>>

const facades = import.meta.glob<Facade>(['./api/**/*.ts', '!**/*.spec.ts'], { eager: true })

/**
 * Writes that change nothing on other pages: reads that are sent as POST, sign-in and sign-out, which reload
 * everything, and marks that something was read or shared.
 */
const NOTHING_SHOWN = [
  /^\/factory\/(register|create|leave|price-preview|scan-code\/resolve|recipe-estimate|recipe-reverse)$/,
  /^\/independent\/(login|logout|register|send-sms|wechat-oa|mp-session|(apple|wechat)-first-login)\b/,
  /^\/independent\/(delete-account|user\/mini-invite-link|(change|set|reset)-password)$/,
  /^\/independent\/(bind|unbind|change)-(phone|wechat|wechat-app|apple-app)$/,
  /^\/(notifications|platform-notices|share|wechat|wecom|vision|independent\/feedback|tutorial)\b/,
  // The operators' lists reload after their own changes.
  /^\/(admin|logs|support-tickets|promoter)\//,
]

/** Can stand for any argument of an operation: an id, a list of ids, a query or a body. */
const anything = Object.assign([7], { receivable_id: 7, payable_id: 7, toJSON: () => ({ name: '试' }) })

it('knows what each write of the facades changes', async () => {
  forgetStores()
  vi.spyOn(console, 'error').mockReturnValue()
  const written = new Set<string>()
  vi.stubGlobal('fetch', async (url: string, { method }: RequestInit) => {
    if (method !== 'GET') written.add(url.replace(/^\/api/, ''))
    return new Response('{"code":0,"data":{}}')
  })
  const operations = Object.values(facades)
    .flatMap((exported) => Object.values(exported))
    .flatMap((exported) => (typeof exported === 'function' ? [exported] : Object.values(Object(exported))))
  for (const operation of operations)
    if (typeof operation === 'function')
      await Promise.resolve()
        .then(() => operation(anything, anything, anything))
        .catch(() => undefined)
  expect(written.size).toBeGreaterThan(150)
  const isForgotten = (url: string) => !isKnownWrite(url) && !NOTHING_SHOWN.some((each) => each.test(url))
  expect([...written].filter(isForgotten)).toEqual([])
})
