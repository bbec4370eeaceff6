/*
 * Checks what becomes of a form's entry after each kind of outcome: the end that `submit` reports,
 * the key of the next attempt, and whether the entry goes to the outbox. The first table sends
 * twice through a plain entry and compares the two keys. The later tests mostly use `directForm`,
 * whose requests stay open until the test answers them, so that a second press or a turning away
 * can happen in between. Its scope stands for the page: stopping it is leaving.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectClient } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { useSubmit } from './useSubmit'
import { useWriteKey } from './useWriteKey'

const stored = { idempotencyKey: 'k', status: 'failed' }
const lost = { isTransportError: true, httpStatus: 0 }

// Columns: the case, how the first send fails, the end it reports, then the key expected for the
// same quantity and for a changed one. After status 400 the change from 20 to 25 keeps its key, as
// the correction of a refused entry; after 429 it gets a new one.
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
    // Each run starts with a fresh form and key, since the first attempt already decides what the
    // second one gets.
    for (const [next, expected] of [
      [20, repeated],
      [25, changed],
    ] as const) {
      let quantity = 20
      const { submit } = useSubmit()
      const sent: string[] = []
      const entry = {
        body: () => quantity,
        key: useWriteKey(),
        async send(_: number, key: string) {
          sent.push(key)
          // Only the first send fails; the second one just records its key.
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

/** A form whose entry is sent directly, each press with the next outcome. */
function directForm(...outcomes: Array<object | undefined>) {
  // `useSubmit` registers its clean-up with the current scope, so `page.stop()` removes its
  // listeners and leaves an unclear entry to the outbox.
  const page = effectScope()
  const form = page.run(useSubmit)!
  const answers: Array<() => void> = []
  const entry = {
    body: () => 20,
    key: useWriteKey(),
    send: vi.fn<(body: number, key: string) => Promise<void>>(
      () =>
        new Promise((resolve, reject) => {
          // The outcome is taken when the request starts, not when it is answered, so a late
          // answer still belongs to its own press. When the list is used up, the send succeeds.
          const failure = outcomes.shift()
          answers.push(() => (failure ? reject(new ApiError('', failure)) : resolve()))
        }),
    ),
    toOutbox: vi.fn(async (_key: string) => undefined),
    standby: (_: number, key: string) => () => entry.toOutbox(key),
    close: vi.fn(),
    saved: vi.fn(),
  }
  const press = () => form.submit(entry)
  // Settles the oldest open request first.
  const answer = () => answers.shift()!()
  return { ...form, page, entry, press, answer }
}

let token = ''
// Without a token `fail` would hand an unclear entry to the outbox, so each test starts signed in.
beforeEach(() => {
  token = 'T'
  connectClient({ session: { token: () => token, expire: () => undefined }, notify: () => undefined })
})

it('sends once however often it is pressed, and closes the form only for an entry that is safe', async () => {
  // The third press finds no outcome left and is saved. Status 429 is no refusal of the entry, so
  // it stays unclear as after the lost connection.
  const { press, answer, busy, unanswered, entry } = directForm(lost, { httpStatus: 429 })
  for (const [end, unclear, closed] of [
    ['refused', true, 0],
    ['refused', true, 0],
    ['saved', false, 1],
  ] as const) {
    const attempt = press()
    // `busy` is set before `submit` first waits, so the second press stops without sending. That
    // is why six presses make three requests.
    expect([busy.value, await press()]).toEqual([true, 'stopped'])
    answer()
    expect([await attempt, busy.value, unanswered.value]).toEqual([end, false, unclear])
    expect(entry.close).toHaveBeenCalledTimes(closed)
  }
  expect(entry.send).toHaveBeenCalledTimes(3)
})

it('leaves no word of a refusal standing over an entry that is saved', async () => {
  const { submit } = useSubmit()
  const shown = () => document.querySelector('.toast')?.textContent
  const entry = { body: () => 1, key: useWriteKey(), send: async () => 1 }
  // The failing check ends the attempt after its message, before anything is sent.
  await submit({ ...entry, checks: [() => '请输入有效毛重'] })
  expect(shown()).toBe('请输入有效毛重')
  await submit(entry)
  expect(shown()).toBeUndefined()
})

it('calls nothing saved on the phone that the phone had no room for', async () => {
  const { submit } = useSubmit()
  for (const [survivesPage, text] of [
    [true, '已离线保存，网络恢复后自动上传'],
    [false, '手机存储已满，网络恢复前请不要关闭页面'],
  ] as const) {
    const send = async () => {
      // Both entries count as kept because of `outboxItem`; `survivesPage` only decides which text
      // is shown.
      throw new ApiError('', { ...lost, outboxItem: stored, survivesPage })
    }
    expect(await submit({ body: () => 1, key: useWriteKey(), send })).toBe('kept')
    expect(document.querySelector('.toast')?.textContent).toBe(text)
  }
})

describe('an entry without an answer goes to the outbox once, under its own key, when', () => {
  type Form = ReturnType<typeof directForm>
  const hide = () => {
    // `document.hidden` is a getter, so it is replaced just while the event is handled, and later
    // tests see a visible page again.
    const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
    document.dispatchEvent(new Event('visibilitychange'))
    hidden.mockRestore()
  }
  it.each<[string, (form: Form) => void]>([
    ['the form is closed', ({ leaveToOutbox }) => leaveToOutbox()],
    ['another page comes', ({ page }) => page.stop()],
    ['the tab is closed', () => window.dispatchEvent(new Event('pagehide'))],
    ['the phone is put away', hide],
  ])('%s', async (_, turnAway) => {
    // The person turns away either while the request is still open or after it failed without an
    // answer.
    for (const waits of [true, false]) {
      const form = directForm(lost)
      const { entry, press, answer, busy, unanswered } = form
      const attempt = press()
      if (!waits) answer()
      if (!waits) await attempt
      turnAway(form)
      // The first call already cleared the unclear entry, so the second must not send it again.
      turnAway(form)
      expect(entry.toOutbox.mock.calls).toEqual([[entry.send.mock.calls[0]![1]]])
      expect([busy.value, unanswered.value]).toEqual([false, false])

      // The form is free for the next entry, and what comes late of the last one doesn't touch it.
      const next = press()
      // Letting go renews the key, so an equal entry counts as a new one.
      expect(entry.send.mock.calls[1]![1]).not.toBe(entry.send.mock.calls[0]![1])
      // This settles the first request while the second is open. Its attempt is no longer the
      // current one, so it ends as kept and leaves `busy` alone.
      if (waits) answer()
      if (waits) expect(await attempt).toBe('kept')
      expect([busy.value, entry.close.mock.calls.length]).toEqual([true, 1])
      answer()
      expect(await next).toBe('saved')
      expect(entry.toOutbox).toHaveBeenCalledTimes(1)
      // Takes the form's listeners off the window and document, which the following cases share.
      form.page.stop()
    }
  })

  it('the sign-in expires', async () => {
    // An empty object is still a failure, but no refusal, so the entry stays unclear.
    const { entry, press, answer } = directForm({})
    const attempt = press()
    // The token is gone before the answer comes, and `fail` then leaves the entry to the outbox by
    // itself.
    token = ''
    answer()
    await attempt
    expect(entry.toOutbox).toHaveBeenCalledTimes(1)
  })
})

it('a refused entry stays with the person who corrects it', async () => {
  const { entry, press, answer, page } = directForm(lost, { httpStatus: 400 })
  for (const unclear of [true, false]) {
    const attempt = press()
    answer()
    expect(await attempt).toBe('refused')
    expect(entry.close).not.toHaveBeenCalled()
    // The refusal with status 400 has settled that the entry doesn't count, so leaving the page
    // now sends nothing.
    if (!unclear) page.stop()
  }
  expect(entry.toOutbox).not.toHaveBeenCalled()
})
