/*
 * Mounts the row in a detached element and looks for the unpaid amount in its text.
 */
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import BorrowingRow from './BorrowingRow.vue'

it.each([
  [{}, true],
  [{ amount: 400 }, false],
  [{ amount: 2000, isKept: true }, false],
])('shows the unpaid part of a loan, but not after a change that waits: %j', (change, isShown) => {
  // The change is spread last, so it can replace the amount of 1000 while open_amount stays 400.
  const loan = { type: '借出' as const, counterparty: '小李', amount: 1000, due_date: null, note: null }
  const page = document.createElement('div')
  const app = createApp(BorrowingRow, { entry: { ...loan, open_amount: 400, ...change } })
  app.mount(page)
  expect(page.textContent.includes('还剩 ¥400.00元 没还')).toBe(isShown)
  app.unmount()
})
