import { expect, it } from 'vitest'
import { ApiError } from '@/core/http/errors'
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
