/*
 * Mounts the settlement fields in a small host that keeps their terms in a ref, and checks what
 * they show, emit and store. Each test prepares localStorage first, because the component reads
 * the last choice when it is mounted. After that, terms change either by a click or by assigning
 * the ref, and the tests compare both ways.
 */
import { afterEach, expect, it } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import type { SettlementTerms } from '@/core/model/trade/trade'
import SettlementFields from './SettlementFields.vue'
import { NO_TERMS } from './terms'

const MEMORY = 'tlx:settlement:default:sale'
const stored = () => JSON.parse(localStorage.getItem(MEMORY) ?? 'null') as unknown
let close = () => {}
afterEach(() => {
  close()
  localStorage.clear()
})

/**
 * Writes every update back to `terms`, as `v-model` would, so that clicks and assignments go
 * through the same ref.
 */
function open(remember = true) {
  const terms = ref<SettlementTerms>({ ...NO_TERMS })
  const page = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    render: () =>
      h(SettlementFields, {
        type: 'sale',
        remember,
        modelValue: terms.value,
        'onUpdate:modelValue': (now: SettlementTerms) => (terms.value = now),
      }),
  })
  app.mount(page)
  close = () => app.unmount()
  const choose = async (mode: string) => {
    page.querySelector<HTMLElement>(`[aria-label="${mode}"]`)!.click()
    await nextTick()
  }
  return { terms, page, choose }
}

it('starts with the last choice, and does not store terms that the form fills in', async () => {
  localStorage.setItem(MEMORY, '{"payment_mode":"credit","payment_days":60}')
  const { terms, page, choose } = open()
  // The stored mode is taken over but not its 60 days: the period starts at 30, and the memory is
  // rewritten to match.
  expect(terms.value).toMatchObject({ payment_mode: 'credit', payment_days: 30 })
  expect(stored()).toEqual({ payment_mode: 'credit', payment_days: 30 })

  terms.value = { ...NO_TERMS, payment_mode: 'credit', payment_days: 45 }
  await nextTick()
  expect(page.textContent).toContain('45天')
  expect(stored()).toEqual({ payment_mode: 'credit', payment_days: 30 })

  await choose('现款')
  expect(page.textContent).toContain('付款即结清')
  expect([terms.value, stored()]).toEqual([
    { ...NO_TERMS, payment_mode: 'cash' },
    { payment_mode: 'cash', payment_days: 0 },
  ])
  // The 45 days come back although the cash terms in between had 0.
  await choose('赊账')
  expect(terms.value.payment_days).toBe(45)
})

it('neither uses nor stores the last choice for the terms of a partner', async () => {
  localStorage.setItem(MEMORY, '{"payment_mode":"credit"}')
  const { terms, choose } = open(false)
  expect(terms.value).toEqual(NO_TERMS)
  await choose('现款')
  expect(stored()).toEqual({ payment_mode: 'credit' })
})
