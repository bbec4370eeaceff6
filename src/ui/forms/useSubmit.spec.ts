/*
 * Drives `useSubmit` with small entries whose `send` fails as told, and checks whether a submit
 * ends as `saved`, `kept`, `refused` or `stopped`. The key passed to `send` shows whether a
 * repeated entry counts as the same one. Other tests look at `busy` and `noResponse`, the toast in
 * the document and the text given to `showError`.
 */
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { useSubmit } from './useSubmit'
import { useWriteKey } from './useWriteKey'

const stored = { idempotencyKey: 'k', status: 'failed' }
const lost = { isTransportError: true, httpStatus: 0 }

// Each row gives the failure of the first send, the end of that submit, and whether a second send
// has the same key with equal and with changed content. A `kept` entry is already queued under its
// key, so equal content after it is a new entry.
it.each([
  ['success', undefined, 'saved', 'new', 'new'],
  ['a lost connection', lost, 'refused', 'same', 'new'],
  ['a fault of the service', { httpStatus: 502 }, 'refused', 'same', 'new'],
  ['a refusal', { httpStatus: 400 }, 'refused', 'same', 'new'],
  ['too many requests', { httpStatus: 429 }, 'refused', 'same', 'new'],
  ['a lost connection, with the write queued', { ...lost, outboxItem: stored }, 'kept', 'new', 'new'],
  [
    'a conflict of a queued write',
    { httpStatus: 409, conflict: { server: null, client: null, message: '' }, outboxItem: stored },
    'refused',
    'same',
    'new',
  ],
])(
  'after %s, sends a repeated and a changed entry under the expected keys',
  async (_, failure, end, repeated, changed) => {
    for (const [next, expected] of [
      [20, repeated],
      [25, changed],
    ] as const) {
      let quantity = 20
      const { submit } = useSubmit()
      const sent: string[] = []
      const entry = {
        // Read at each submit, so assigning `quantity` in between changes the entry from 20 to 25
        // in the second case.
        body: () => quantity,
        key: useWriteKey(),
        async send(_: number, { idempotencyKey }: { idempotencyKey?: string }) {
          sent.push(idempotencyKey!)
          if (failure && sent.length === 1) throw new ApiError('', failure)
        },
      }
      expect(await submit(entry)).toBe(end)
      quantity = next
      await submit(entry)
      expect(sent[1] === sent[0] ? 'same' : 'new').toBe(expected)
    }
  },
)

it('sends once for several presses, and closes the form only once the entry is saved', async () => {
  const { submit, busy, noResponse } = useSubmit()
  const close = vi.fn()
  const send = vi.fn().mockResolvedValue(1)
  // The two rejections are used up first, in this order; after them `send` resolves to 1.
  for (const failure of [lost, { httpStatus: 429 }]) send.mockRejectedValueOnce(new ApiError('', failure))
  const press = () => submit({ body: () => 20, key: useWriteKey(), send, close })
  // The 429 refuses the second attempt but says nothing about the first, whose response was lost,
  // so `noResponse` stays true until the entry is saved.
  for (const [end, unclear, closed] of [
    ['refused', true, 0],
    ['refused', true, 0],
    ['saved', false, 1],
  ] as const) {
    const attempt = press()
    // The second press comes while the first is sending and must not reach `send`: six presses
    // make three calls.
    expect([busy.value, await press()]).toEqual([true, 'stopped'])
    expect([await attempt, busy.value, noResponse.value]).toEqual([end, false, unclear])
    expect(close).toHaveBeenCalledTimes(closed)
  }
  expect(send).toHaveBeenCalledTimes(3)
})

it('removes the last error message once the entry is saved', async () => {
  const { submit } = useSubmit()
  const shown = () => document.querySelector('.toast')?.textContent
  const entry = { body: () => 1, key: useWriteKey(), send: async () => 1 }
  await submit({ ...entry, wrong: () => '请输入有效毛重' })
  expect(shown()).toBe('请输入有效毛重')
  await submit(entry)
  expect(shown()).toBeUndefined()
})

it('warns against closing the page if a queued entry could not be stored on the phone', async () => {
  const { submit } = useSubmit()
  for (const [survivesPage, storedKey, text] of [
    [true, 'token', '已离线保存，网络恢复后自动上传'],
    [false, 'token', '手机存储已满，网络恢复前请不要关闭页面'],
    [false, '', '浏览器不保存数据，网络恢复前请不要关闭页面'],
  ] as const) {
    localStorage.clear()
    // For an entry that won't survive the page, a stored token tells a full storage from a browser
    // that keeps no data.
    if (storedKey) localStorage.setItem(storedKey, '1')
    const send = async () => {
      throw new ApiError('', { ...lost, outboxItem: stored, survivesPage })
    }
    expect(await submit({ body: () => 1, key: useWriteKey(), send })).toBe('kept')
    expect(document.querySelector('.toast')?.textContent).toBe(text)
  }
})

it('uses a new key for each submit of a write that only sets a state', async () => {
  const { submit } = useSubmit()
  const keys: unknown[] = []
  const send = async (_: string, { idempotencyKey }: { idempotencyKey?: string }) => {
    keys.push(idempotencyKey)
    throw new ApiError('', lost)
  }
  // The response to the first was lost, and another user has changed the role since.
  for (const role of ['班长', '班长']) await submit({ body: () => role, send })
  // Without a `key` in the entry, equal content shares none. Under a shared key, the service could
  // take the second write for a repeat and not set the role again.
  expect(new Set(keys).size).toBe(2)
})

it('tells a worker who was removed from the factory that the entry is not saved', async () => {
  const showError = vi.fn()
  const send = () => Promise.reject(new ApiError('非工厂用户', { httpStatus: 403 }))
  await useSubmit().submit({ body: () => 20, send, showError })
  expect(showError).toHaveBeenCalledWith('您已不在工厂，这笔没有保存')
})
