import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { ApiError } from '@/core/http/errors'
import { useSubmit } from './useSubmit'
import { useWriteKey } from './useWriteKey'

const stored = { idempotencyKey: 'k', status: 'failed' }
const lost = { isTransportError: true, httpStatus: 0 }

it.each([
  ['an answer', undefined, 'saved', 'new', 'new'],
  ['a lost connection', lost, 'refused', 'same', 'new'],
  ['a fault of the service', { httpStatus: 502 }, 'refused', 'same', 'new'],
  ['a refusal', { httpStatus: 400 }, 'refused', 'same', 'same'],
  ['too many requests', { httpStatus: 429 }, 'refused', 'same', 'new'],
  ['a lost connection with the write kept here', { ...lost, outboxItem: stored }, 'kept', 'new', 'new'],
  [
    'a conflict of the write kept here',
    { httpStatus: 409, conflict: { server: null, client: null, message: '' }, outboxItem: stored },
    'refused',
    'same',
    'same',
  ],
])(
  'after %s, a repeated and a changed entry go under the right key',
  async (_, failure, end, repeated, changed) => {
    for (const [next, expected] of [
      [20, repeated],
      [25, changed],
    ] as const) {
      let quantity = 20
      const key = useWriteKey(() => quantity)
      const { submit } = useSubmit()
      const sent: string[] = []
      const send = async () => {
        sent.push(key.current())
        if (failure && sent.length === 1) throw new ApiError('', failure)
      }
      expect(await submit({ key, send })).toBe(end)
      quantity = next
      await submit({ key, send })
      expect(sent[1] === sent[0] ? 'same' : 'new').toBe(expected)
    }
  },
)

it('sends once however often it is pressed, and closes the form only for an entry that is safe', async () => {
  const { submit, busy, unanswered } = useSubmit()
  const close = vi.fn()
  const send = vi
    .fn()
    .mockRejectedValueOnce(new ApiError('', lost))
    .mockRejectedValueOnce(new ApiError('', { httpStatus: 429 }))
    .mockResolvedValue(1)
  const first = submit({ send, close })
  expect([busy.value, await submit({ send, close })]).toEqual([true, 'stopped'])
  await first
  expect([busy.value, unanswered.value, close.mock.calls.length]).toEqual([false, true, 0])
  await submit({ send, close })
  expect([unanswered.value, close.mock.calls.length]).toEqual([true, 0])
  await submit({ send, close })
  expect([unanswered.value, close.mock.calls.length, send.mock.calls.length]).toEqual([false, 1, 3])
})

it('leaves no word of a refusal standing over an entry that is saved', async () => {
  const { submit } = useSubmit()
  const shown = () => document.querySelector('.toast')?.textContent
  await submit({ checks: [() => '请输入有效毛重'], send: async () => 1 })
  expect(shown()).toBe('请输入有效毛重')
  await submit({ send: async () => 1 })
  expect(shown()).toBeUndefined()
})

it('an entry without an answer goes to the outbox once its page is left, before or after the attempt ends', async () => {
  for (const leavesEarly of [true, false]) {
    const page = effectScope()
    const { submit } = page.run(useSubmit)!
    const toOutbox = vi.fn(async () => undefined)
    let lose = () => {}
    const send = () => new Promise((_, fail) => (lose = () => fail(new ApiError('', lost))))
    const attempt = submit({ send, standby: () => toOutbox })
    if (leavesEarly) page.stop()
    expect(toOutbox).not.toHaveBeenCalled()
    lose()
    await attempt
    page.stop()
    window.dispatchEvent(new Event('pagehide'))
    expect(toOutbox).toHaveBeenCalledTimes(1)
  }
})
