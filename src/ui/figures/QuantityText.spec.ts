/*
 * Mounts the text as a change of stock or the like and checks its sign and colour class. Zero and
 * a missing quantity both give "0" without a plus sign, but still count as "in".
 */
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import QuantityText from './QuantityText.vue'

it.each([
  [3, '+3', 'in'],
  [0, '0', 'in'],
  [undefined, '0', 'in'],
  [-3, '-3', 'out'],
])('shows a change of %s as "%s" in the colour "%s"', (quantity, text, colour) => {
  const page = document.createElement('div')
  const app = createApp(QuantityText, { quantity, change: true })
  app.mount(page)
  expect(page.textContent.trim()).toBe(text)
  expect(page.querySelector('.quantity')!.classList).toContain(colour)
  app.unmount()
})
