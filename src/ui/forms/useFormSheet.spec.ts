/*
 * Runs `useFormSheet` through overlapping submits and late, lost or refused responses, and checks
 * which opening reacts and what is sent. New entries go through `priceForm`, whose requests stay
 * pending until the test answers them by index. Edits go through `productForm`, which records what
 * `change` was given and takes its response from a function. Where the form asks about an earlier
 * attempt, `answerQuestion` clicks the answer in the document. The last two tests put entries into
 * the real outbox with a stub client.
 */
import { expect, it, vi } from 'vitest'
import type { HttpClient } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { listOutboxItems, outboxRequest } from '@/core/outbox/outbox'
import { useFormSheet } from './useFormSheet'

/** A form for the price of a row, with a service whose responses the test controls. */
function priceForm() {
  // One item for each call of `send`, in order. `response()` accepts the entry and
  // `response(failure)` rejects it; until then that submit stays busy.
  const requests: { key?: string; response: (failure?: Error) => void }[] = []
  const form = useFormSheet({
    name: 'price',
    fields: (row: { id: number; price: string }) => ({ price: row.price }),
    wrong: ({ price }) => ({ price: !price && '请输入单价' }),
    body: ({ price }) => ({ price }),
    send: (_, { idempotencyKey }) =>
      new Promise<void>((resolve, reject) =>
        requests.push({
          key: idempotencyKey,
          response: (failure) => (failure ? reject(failure) : resolve()),
        }),
      ),
  })
  return { form, requests }
}
/**
 * Has neither a conflict nor an outbox item, so an edit that fails with it counts as possibly
 * saved.
 */
const lost = new ApiError('', { isTransportError: true, httpStatus: 0 })

it('closes only the opening that a late response belongs to', async () => {
  const { form, requests } = priceForm()
  form.open({ id: 1, price: '2' })
  const first = form.submit()
  form.isOpen = false
  form.open({ id: 2, price: '3' })
  expect(form.busy).toBe(false)
  form.fields.price = '3.5'
  // Accepts row 1 while row 2 is on screen. The first submit still ends as `saved`, but its
  // `close` finds another opening in place and leaves the sheet and the typed 3.5 alone.
  requests[0]!.response()
  expect(await first).toBe('saved')
  expect([form.isOpen, form.fields.price]).toEqual([true, '3.5'])
  const second = form.submit()
  requests[1]!.response()
  await second
  expect(form.isOpen).toBe(false)
})

/** Answers the question about an earlier attempt. */
async function answerQuestion(answer: string) {
  // Queried anew on each poll, as the dialog appears some time after the submit.
  const buttons = () => [...document.querySelectorAll('button')]
  await vi.waitFor(() => expect(buttons().some(({ textContent }) => textContent === answer)).toBe(true))
  buttons()
    .findLast(({ textContent }) => textContent === answer)!
    .click()
}

it.each([
  ['是新的一笔', 'another'],
  ['还是那一笔', 'the same'],
])(
  'after a lost response, submitting the same content again and answering “%s” sends %s entry',
  async (answer, which) => {
    const { form, requests } = priceForm()
    // The id is 7 for `another` and 8 for `the same`, so the keys are named `price 7` and `price
    // 8`, and neither run meets the lost entry of the other.
    const row = { id: which.length, price: '2' }
    const isLost = async (attempt: Promise<unknown>) => {
      // Works because `submit` reaches `send` before it returns its promise if nothing is asked.
      // Otherwise `at(-1)` would be an older request.
      requests.at(-1)!.response(lost)
      expect(await attempt).toBe('refused')
    }
    form.open(row)
    await isLost(form.submit())
    await isLost(form.submit())
    // The id is part of the key's name, so the same price for row 107 or 108 is a different entry
    // and raises no question.
    form.open({ ...row, id: 100 + row.id })
    await isLost(form.submit())
    form.open(row)
    const attempt = form.submit()
    await answerQuestion(answer)
    await vi.waitFor(() => expect(requests).toHaveLength(4))
    requests[3]!.response()
    expect(await attempt).toBe('saved')
    const [first, again, other, last] = requests.map(({ key }) => key)
    expect(again).toBe(first)
    expect(other).not.toBe(first)
    expect(last === first).toBe(which === 'the same')

    // Nothing is asked once the entry is saved.
    form.open(row)
    const next = form.submit()
    // Holds without waiting, which shows that no question came before `send`.
    expect(requests).toHaveLength(5)
    expect([first, last]).not.toContain(requests[4]!.key)
    requests[4]!.response()
    await next
  },
)

it('sends an entry under the same key if the user closes the form while sending and enters it again', async () => {
  const { form, requests } = priceForm()
  const row = { id: 9, price: '2' }
  form.open(row)
  const first = form.submit()
  // The first request is still pending, and that is enough for the question at the next submit.
  form.isOpen = false
  form.open(row)
  const second = form.submit()
  await answerQuestion('还是那一笔')
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  expect(requests[1]!.key).toBe(requests[0]!.key)
  requests[0]!.response()
  await first
  expect([form.isOpen, form.busy]).toEqual([true, true])
  requests[1]!.response()
  expect([await second, form.isOpen]).toEqual(['saved', false])
  form.open(row)
  const next = form.submit()
  expect(requests[2]!.key).not.toBe(requests[0]!.key)
  requests[2]!.response(new ApiError('', { httpStatus: 400 }))
  await next

  // A refused entry isn't booked, so nothing is asked either.
  form.open(row)
  const last = form.submit()
  requests[3]!.response()
  expect(await last).toBe('saved')
})

it('asks before sending changed content if the response to the former content was lost', async () => {
  const { form, requests } = priceForm()
  form.open({ id: 10, price: '42' })
  const send = async (price: string, answer?: string, failure = lost) => {
    form.fields.price = price
    // The count is taken before `submit`, which may call `send` at once, so index `before` is the
    // request of this attempt.
    const [before, attempt] = [requests.length, form.submit()]
    if (answer) await answerQuestion(answer)
    // This answer stops the submit before `send`, so there is no request to respond to.
    if (answer !== '先去核对') {
      await vi.waitFor(() => expect(requests).toHaveLength(before + 1))
      requests[before]!.response(failure)
    }
    return attempt
  }
  await send('42')
  expect(await send('43', '先去核对')).toBe('stopped')
  expect([form.isOpen, form.noResponse, requests.length]).toEqual([true, true, 1])
  await send('42')
  await send('43', '没记上，提交', new ApiError('', { httpStatus: 401 }))
  // The service refused 43 with a 401, so nothing is unclear any more, and 44 goes out without a
  // question.
  expect(form.noResponse).toBe(false)
  await send('44')
  // The requests are 42, 42, 43 and 44. The repeated 42 shares its key and the other two have new
  // ones, which makes three distinct keys.
  const [first, again, ...changed] = requests.map(({ key }) => key)
  expect(again).toBe(first)
  expect(new Set([first, ...changed]).size).toBe(3)
})

it('keeps the key of the current entry when the response to an earlier one comes late', async () => {
  const { form, requests } = priceForm()
  form.open({ id: 7, price: '2' })
  const former = form.submit()
  // Each opening makes its own `useWriteKey`, so saving row 7 must not reset the key of row 8.
  form.open({ id: 8, price: '3' })
  const attempt = form.submit()
  requests[0]!.response()
  await former
  requests[1]!.response(lost)
  await attempt
  void form.submit()
  expect(requests[2]!.key).toBe(requests[1]!.key)
})

/** A form that edits a product, with the given response of the service. */
function productForm(response: () => Promise<unknown> = async () => {}) {
  const sent: object[] = []
  const form = useFormSheet({
    name: 'price',
    fields: (row: { id: number; name: string; price: number }) => ({
      name: row.name,
      price: String(row.price),
      reason: '',
    }),
    // Edits are compared as bodies, not as fields: `圆桌 ` is trimmed to the former name, so it is
    // no change.
    body: ({ name, price, reason }) => ({ name: name.trim(), price: Number(price), reason }),
    change: (edit) => {
      sent.push(edit)
      return response()
    },
    outboxDomain: 'products.update',
  })
  return { form, sent }
}
const table = { id: 5, name: '圆桌', price: 2 }

it('sends an edit with the former values of the changed fields, and nothing if only the reason changed', async () => {
  const { form, sent } = productForm()
  form.open(table)
  Object.assign(form.fields, { name: '圆桌 ', reason: '记错了' })
  expect(await form.submit()).toBe('stopped')
  expect(form.isOpen).toBe(false)
  form.open(table)
  Object.assign(form.fields, { price: '2.5', reason: '记错了' })
  expect(await form.submit()).toBe('saved')
  expect(sent).toEqual([{ name: '圆桌', price: 2.5, reason: '记错了', expected_snapshot: { price: 2 } }])
})

it('keeps typed values after a conflict, and sends them with the latest former values', async () => {
  const now = { ...table, name: '大圆桌', price: 2.4 }
  // Used up in order, one for each call of `change`.
  const answers = [
    () =>
      Promise.reject(
        new ApiError('冲突', { httpStatus: 409, conflict: { server: now, client: null, message: '' } }),
      ),
    async () => {},
  ]
  const { form, sent } = productForm(() => answers.shift()!())
  form.open(table)
  form.fields.price = '2.6'
  expect(await form.submit()).toBe('refused')
  // `follow` fills in the new name, which wasn't typed, and keeps the typed 2.6. The service's 2.4
  // goes to the fault of `price` as `now`.
  expect(form).toMatchObject({
    changedElsewhere: true,
    isOpen: true,
    fields: { name: '大圆桌', price: '2.6' },
  })
  expect([form.faults, form.subject]).toEqual([{ price: { text: '', now: '2.4' } }, now])
  await form.submit()
  expect(sent[1]).toEqual({ name: '大圆桌', price: 2.6, reason: '', expected_snapshot: { price: 2.4 } })
})

it('sends an edit again after a lost response, even if the former value is typed again', async () => {
  const answers = [() => Promise.reject(lost), () => Promise.reject(lost), async () => {}]
  const { form, sent } = productForm(() => answers.shift()!())
  const all = { name: '圆桌', reason: '' }
  form.open({ ...table, id: 6 })
  form.fields.price = '999'
  expect(await form.submit()).toBe('refused')
  expect(await form.submit()).toBe('refused')
  // Typing 2 leaves no difference from the row, but 999 may be saved. While an edit is unclear,
  // `edit` still returns the whole body, with the former price 2 of the lost one.
  form.fields.price = '2'
  expect(await form.submit()).toBe('saved')
  const first = { ...all, price: 999, expected_snapshot: { price: 2 } }
  expect(sent).toEqual([first, first, { ...all, price: 2, expected_snapshot: { price: 2 } }])
})

it('undoes an edit without a response after the form was closed, while the list shows the former value', async () => {
  const answers = [() => Promise.reject(lost), async () => {}]
  const { form, sent } = productForm(() => answers.shift()!())
  const row = { ...table, id: 12 }
  form.open(row)
  form.fields.price = '999'
  await form.submit()
  form.isOpen = false
  form.open(row)
  // Nothing was typed since reopening. The row equals the one that the lost edit started from, so
  // that edit is carried over and price 2 is sent to undo 999.
  expect(await form.submit()).toBe('saved')
  expect(sent[1]).toMatchObject({ price: 2, expected_snapshot: { price: 2 } })
  form.open(row)
  expect(await form.submit()).toBe('stopped')
})

// `price` is what the service holds at the conflict. The lost edit wrote 999, so `change` sends
// 2.5 once more with 999 as the former price, which makes three requests. The 50 isn't the form's
// own, so the conflict reaches the user after two, and the last snapshot still says 2.
it.each([
  [999, 'only its own lost edit', 'saved', 3],
  [50, 'a change by a colleague', 'refused', 2],
])('with a price of %s, an edit that conflicts with %s ends as %s', async (price, _, end, requests) => {
  const conflict = { server: { ...table, price }, client: null, message: '' }
  const answers = [
    () => Promise.reject(lost),
    () => Promise.reject(new ApiError('', { httpStatus: 409, conflict })),
    async () => {},
  ]
  const { form, sent } = productForm(() => answers.shift()!())
  form.open({ ...table, id: 11 })
  form.fields.price = '999'
  await form.submit()
  form.fields.price = '2.5'
  expect(await form.submit()).toBe(end)
  expect(sent).toHaveLength(requests)
  expect(sent.at(-1)).toMatchObject({ price: 2.5, expected_snapshot: { price: end === 'saved' ? 999 : 2 } })
})

it('opens a row as it was saved until the list has loaded again', async () => {
  // The response is a record with id 70, not 8, so its price 7 must not end up in the row.
  const { form } = productForm(async () => ({ id: 70, price: 7 }))
  const open = (row: typeof table) => {
    // Opens a copy each time, so the remembered row has to be recognised by content, not by
    // identity.
    form.open({ ...row })
    return form.fields.price
  }
  const row = { ...table, id: 8 }
  open(row)
  for (const price of ['42', '43']) {
    form.fields.price = price
    await form.submit()
    expect([open(row), form.subject.id]).toEqual([price, 8])
  }
  // A row with 44 differs from the listed one with 2, so the saved 43 is forgotten for good.
  expect(open({ ...row, price: 44 })).toBe('44')
  // Changed back elsewhere since.
  expect(open(row)).toBe('2')
  expect(open({ ...row, id: 9 })).toBe('2')
})

it('opens with the values of edits that are not sent yet', async () => {
  // Requests through this client fail as lost, which leaves both edits of product 5 in the outbox.
  const offline = { request: () => Promise.reject(lost) } as unknown as HttpClient
  for (const price of [3, 4])
    await outboxRequest({
      domain: 'products.update',
      method: 'put',
      url: '/factory/products/5',
      data: { price, expected_snapshot: { price: 2 } },
      http: offline,
    }).catch(() => undefined)
  const { form, sent } = productForm()
  form.open(table)
  form.fields.name = '方桌'
  // The waiting edits are read asynchronously, after the name was typed. The later price, 4, wins,
  // and `方桌` stays.
  await vi.waitFor(() => expect(form.fields).toMatchObject({ name: '方桌', price: '4' }))
  await form.submit()
  expect(sent).toEqual([{ name: '方桌', price: 4, reason: '', expected_snapshot: { name: '圆桌' } }])
  form.open({ ...table, id: 15 })
  // Gives the reading time to finish. Checked at once, the price would be 2 in any case.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(form.fields.price).toBe('2')
})

it('keeps a refused entry in the form instead of the outbox, even if the form was closed while sending', async () => {
  let refuse = () => {}
  const service = {
    request: () =>
      new Promise((_, reject) => {
        refuse = () => reject(new ApiError('库存不足', { httpStatus: 400 }))
      }),
  } as unknown as HttpClient
  const form = useFormSheet({
    name: 'price',
    fields: () => ({ quantity: '' }),
    body: ({ quantity }) => ({ quantity }),
    send: (data, { idempotencyKey }) =>
      outboxRequest({ domain: 'inventory.adjust', url: '/stock', data, idempotencyKey, http: service }),
  })
  // Leaves out other domains, such as the product edits queued by the test above.
  const waiting = async () =>
    (await listOutboxItems())
      .filter(({ domain }) => domain === 'inventory.adjust')
      .map(({ status }) => status)
  form.open()
  form.fields.quantity = '9'
  for (const isClosed of [false, true]) {
    const attempt = form.submit()
    // Called before the request is made, `refuse` would not reach this attempt, which would then
    // never end.
    await vi.waitFor(async () => expect(await waiting()).toEqual(['syncing']))
    form.isOpen = !isClosed
    refuse()
    expect(await attempt).toBe('refused')
    expect([form.isOpen, form.fields.quantity, await waiting()]).toEqual([true, '9', []])
  }

  // If the user has opened the next entry, the refused one waits in the outbox.
  const attempt = form.submit()
  await vi.waitFor(async () => expect(await waiting()).toEqual(['syncing']))
  // Replaces the refused opening, so `reopen` returns false and the entry stays in the outbox
  // rather than overwriting the new fields.
  form.open()
  refuse()
  await attempt
  expect([form.fields.quantity, await waiting()]).toEqual(['', ['rejected']])
})
