/*
 * Checks which product the production card opens and how many requests that takes. The mocked
 * answers make the search pass every kind of product: 1 is inactive, 2 fails to answer, 3 is
 * blocked, 4 is the first that qualifies, and 5 qualifies too. The recorded ids show both the
 * order of the search and any repeated request. Each test runs `useChain` in its own effect scope,
 * which is stopped afterwards to end its watchers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { productionChainApi } from '@/core/api/factory/work'
import { useChain } from './useChain'

vi.mock('@/ui/lists/useDataChanged', () => ({ useDataChanged: () => undefined }))

const chainStatus = vi.spyOn(productionChainApi, 'chainStatus')
let scope = effectScope()
beforeEach(() => {
  scope = effectScope()
  const product = (id: number, status = 'active') => ({ id, name: `产品${id}`, status })
  vi.spyOn(factoryApi, 'products').mockResolvedValue({
    list: [product(1, 'inactive'), product(2), product(3), product(4), product(5)],
  } as never)
  const states: Record<number, string> = { 3: 'blocked', 4: 'pending', 5: 'verified' }
  chainStatus.mockImplementation(async (id) => {
    if (!states[Number(id)]) throw new Error('没有回答')
    return { status: states[Number(id)], product: { name: `产品${id}` } } as never
  })
})
afterEach(() => {
  scope.stop()
  chainStatus.mockClear()
})
const openWith = (idInAddress?: string) => scope.run(() => useChain(() => idInAddress))!
const requestedIds = () => chainStatus.mock.calls.map(([id]) => id)

it('opens the first product that is not blocked, and loads its chain only once', async () => {
  const card = openWith()
  expect(card.isLoading).toBe(true)
  await vi.waitFor(() => expect(card.chain.data?.product.name).toBe('产品4'))
  // Product 4 appears once because its status from the search is reused when its chain is loaded.
  expect(requestedIds()).toEqual([2, 3, 4])
})

// "5 号" is parsed as 5 and needs no search. Product 1 isn't among the active ones and "门吸" has no
// number, so both fall back to the search.
it.each([
  ['5 号', 5, [5]],
  ['1', 4, [2, 3, 4]],
  ['门吸', 4, [2, 3, 4]],
])('for %j in the address, opens product %i', async (idInAddress, id, requests) => {
  const card = openWith(idInAddress)
  await vi.waitFor(() => expect(card.chain.data).toBeTruthy())
  expect([card.productId, requestedIds()]).toEqual([id, requests])
})

it('stops searching once the user has chosen a product', async () => {
  const card = openWith()
  // Set while the products are still loading, so the search finds a choice before its first
  // request.
  card.productId = 5
  await vi.waitFor(() => expect(card.chain.data?.product.name).toBe('产品5'))
  // Lets pending promises finish, so that a late request or a change of product would be noticed.
  await new Promise((resolve) => setTimeout(resolve))
  expect([card.productId, requestedIds()]).toEqual([5, [5]])
})

it('follows the address to another product', async () => {
  const idInAddress = ref<string | undefined>('4')
  const card = scope.run(() => useChain(() => idInAddress.value))!
  await vi.waitFor(() => expect(card.chain.data?.product.name).toBe('产品4'))
  idInAddress.value = '5'
  await vi.waitFor(() => expect(card.chain.data?.product.name).toBe('产品5'))
  // An address without a product keeps the current one.
  idInAddress.value = undefined
  await nextTick()
  expect(card.productId).toBe(5)
})
