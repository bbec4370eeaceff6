import { expect, it, vi } from 'vitest'
import type { HttpClient } from '@/core/http/client'
import { ApiError } from '@/core/http/errors'
import { listOutboxItems, outboxRequest } from '@/core/outbox/outbox'
import { useFormSheet } from './useFormSheet'

/** A form for the price of a row, with a service that answers when told to. */
function priceForm() {
  const asked: { key?: string; answer: (failure?: Error) => void }[] = []
  const form = useFormSheet({
    fields: (row: { id: number; price: string }) => ({ price: row.price }),
    wrong: ({ price }) => !price && '请输入单价',
    body: ({ price }) => ({ price }),
    send: (_, { idempotencyKey }) =>
      new Promise<void>((resolve, reject) =>
        asked.push({
          key: idempotencyKey,
          answer: (failure) => (failure ? reject(failure) : resolve()),
        }),
      ),
  })
  return { form, asked }
}
const lost = new ApiError('', { isTransportError: true, httpStatus: 0 })

it('closes only the opening that an answer belongs to', async () => {
  const { form, asked } = priceForm()
  form.open({ id: 1, price: '2' })
  const first = form.submit()
  form.isOpen = false
  form.open({ id: 2, price: '3' })
  expect(form.busy).toBe(false)
  form.fields.price = '3.5'
  asked[0]!.answer()
  expect(await first).toBe('saved')
  expect([form.isOpen, form.fields.price]).toEqual([true, '3.5'])
  const second = form.submit()
  asked[1]!.answer()
  await second
  expect(form.isOpen).toBe(false)
})

it('sends the same entry under the same key also after the sheet was closed, and another row under another', async () => {
  const { form, asked } = priceForm()
  for (const id of [1, 1, 2]) {
    form.open({ id, price: '2' })
    const attempt = form.submit()
    asked.at(-1)!.answer(lost)
    expect(await attempt).toBe('refused')
  }
  const [first, again, other] = asked.map(({ key }) => key)
  expect(again).toBe(first)
  expect(other).not.toBe(first)
})

it('a late answer to a former entry leaves the key of the one that is on its way', async () => {
  const { form, asked } = priceForm()
  form.open({ id: 1, price: '2' })
  const former = form.submit()
  form.open({ id: 2, price: '3' })
  const attempt = form.submit()
  asked[0]!.answer()
  await former
  asked[1]!.answer(lost)
  await attempt
  void form.submit()
  expect(asked[2]!.key).toBe(asked[1]!.key)
})

it('what was refused is corrected in its place, until the form is opened for something new', async () => {
  const { form, asked } = priceForm()
  const enter = async (price: string) => {
    form.fields.price = price
    const attempt = form.submit()
    asked.at(-1)!.answer(new ApiError('', { httpStatus: 400 }))
    await attempt
  }
  form.open({ id: 1, price: '' })
  await enter('2')
  await enter('3')
  form.open({ id: 1, price: '' })
  await enter('4')
  const [refused, corrected, another] = asked.map(({ key }) => key)
  expect(corrected).toBe(refused)
  expect(another).not.toBe(refused)
})

/** A form that edits a product, in front of a service that answers as told. */
function productForm(answer: () => Promise<void> = async () => {}) {
  const sent: object[] = []
  const form = useFormSheet({
    fields: (row: { id: number; name: string; price: number }) => ({
      name: row.name,
      price: String(row.price),
      reason: '',
    }),
    body: ({ name, price, reason }) => ({ name: name.trim(), price: Number(price), reason }),
    change: (changes) => {
      sent.push(changes)
      return answer()
    },
    keptAs: 'products.update',
    expects: true,
    beside: ['reason'],
  })
  return { form, sent }
}
const table = { id: 5, name: '圆桌', price: 2 }

it('an edit sends what was changed, with what stood there, and nothing for a reason alone', async () => {
  const { form, sent } = productForm()
  form.open(table)
  Object.assign(form.fields, { name: '圆桌 ', reason: '记错了' })
  expect(await form.submit()).toBe('stopped')
  expect(form.isOpen).toBe(false)
  form.open(table)
  Object.assign(form.fields, { price: '2.5', reason: '记错了' })
  expect(await form.submit()).toBe('saved')
  expect(sent).toEqual([{ price: 2.5, reason: '记错了', expected_snapshot: { price: 2 } }])
})

it('after a conflict keeps what was typed, and sends it over what stands there now', async () => {
  const now = { ...table, name: '大圆桌', price: 2.4 }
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
  expect(form).toMatchObject({ overtaken: true, isOpen: true, fields: { name: '大圆桌', price: '2.6' } })
  await form.submit()
  expect(sent[1]).toEqual({ price: 2.6, expected_snapshot: { price: 2.4 } })
})

it('opens with what an unsent edit says', async () => {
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
  await vi.waitFor(() => expect(form.fields).toMatchObject({ name: '方桌', price: '4' }))
  await form.submit()
  expect(sent).toEqual([{ name: '方桌', expected_snapshot: { name: '圆桌' } }])
  form.open({ ...table, id: 15 })
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(form.fields.price).toBe('2')
})

it('throws away what was refused when the form is closed, where nobody could still use it', async () => {
  const refusing = {
    request: () => Promise.reject(new ApiError('库存不足', { httpStatus: 400 })),
  } as unknown as HttpClient
  const form = useFormSheet({
    fields: () => ({ quantity: '9' }),
    body: ({ quantity }) => ({ quantity }),
    send: (data, { idempotencyKey }) =>
      outboxRequest({ domain: 'inventory.adjust', url: '/stock', data, idempotencyKey, http: refusing }),
    dropsRefused: true,
  })
  const refused = async () =>
    (await listOutboxItems()).filter(({ domain }) => domain === 'inventory.adjust').length
  form.open()
  expect([await form.submit(), await form.submit(), await refused()]).toEqual(['refused', 'refused', 1])
  form.isOpen = false
  await vi.waitFor(async () => expect(await refused()).toBe(0))
})
