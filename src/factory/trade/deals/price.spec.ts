/*
 * Runs the price suggestion against a reactive form, as a user would who changes unit and price
 * step by step. The question to the user is mocked, so the tests decide the answer and read the
 * text that was asked.
 */
import { expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { confirmed } from '@/ui/forms/ask'
import { dealPrice } from './price'

// The user declines unless a test sets another answer.
vi.mock('@/ui/forms/ask', () => ({ confirmed: vi.fn(async () => false) }))

function steel() {
  const fields = reactive({ quantity: '2', unit: '千克', unit_price: '' })
  const price = dealPrice()
  price.follow(() => fields)
  price.offer(fields, { price: 5.2, unit: '千克' })
  const write = async (changes: Partial<typeof fields>) => {
    Object.assign(fields, changes)
    // The watchers set up by `follow` run before this resolves, so the returned price is the
    // converted one.
    await nextTick()
    return fields.unit_price
  }
  return { fields, price, write }
}

it('converts the usual price while a unit is typed, and clears it if the units are unrelated', async () => {
  const { fields, price, write } = steel()
  expect(fields.unit_price).toBe('5.2')
  expect(await write({ unit: '' })).toBe('')
  expect(await write({ unit: '吨' })).toBe('5200')
  expect(await price.confirm(fields)).toBe(true)
  expect(await write({ unit: '箱' })).toBe('')
  expect(await write({ unit: 'kg' })).toBe('5.2')
  expect(confirmed).not.toHaveBeenCalled()
})

it('keeps an entered price, and asks once if it was meant for another unit', async () => {
  const { fields, price, write } = steel()
  // Typing the price ties it to 千克, the unit at that moment.
  await write({ unit_price: '5' })
  expect(await price.confirm(fields)).toBe(true)
  expect(await write({ unit: '吨' })).toBe('5')
  expect(await price.confirm(fields)).toBe(false)
  // The price stays 5 although the unit changed, so 2 × 5 gives 10.00.
  expect(vi.mocked(confirmed).mock.lastCall?.[0].message).toContain('2吨共 ¥10.00')
  vi.mocked(confirmed).mockResolvedValueOnce(true)
  // The first call uses up the single yes and ties the price to 吨; the second has nothing to ask.
  expect([await price.confirm(fields), await price.confirm(fields)]).toEqual([true, true])
  await write({ unit: '千克', unit_price: '5,600' })
  await write({ unit: '吨' })
  await price.confirm(fields)
  expect(vi.mocked(confirmed).mock.lastCall?.[0].confirm).toBe('对，每吨 ¥5,600.00元')
  await write({ unit: '千克', unit_price: '5.1' })
  expect(await price.confirm(fields)).toBe(true)
})
