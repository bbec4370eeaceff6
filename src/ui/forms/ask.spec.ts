/*
 * Clicks and presses keys in real dialogs, found by their title, and checks the answer, the toast
 * and whether `reload` runs.
 */
import { expect, it, vi } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { ask, confirmThen } from './ask'

/**
 * The status `failed` without a conflict is what makes `showIfKept` take the write as kept, so
 * `confirmThen` returns true.
 */
const waiting = { idempotencyKey: 'k', status: 'failed' }

it.each([
  ['a refusal', new ApiError('不能删除'), false, '不能删除'],
  ['a queued write', new ApiError('', { outboxItem: waiting }), true, '已离线保存'],
])('after %s, shows what happened and doesn’t reload', async (title, failure, acted, text) => {
  const reload = vi.fn()
  const end = confirmThen({ title }, () => Promise.reject(failure), { done: '已删除', reload })
  const confirm = `[aria-label="${title}"] footer button:last-child`
  await vi.waitFor(() => document.querySelector<HTMLElement>(confirm)!.click())
  expect(await end).toBe(acted)
  expect(document.querySelector('.toast')?.textContent).toContain(text)
  expect(reload).not.toHaveBeenCalled()
})

it('ignores Escape if only the buttons may close the dialog', async () => {
  const answer = ask({ title: '需要更新', cancel: '', dismissible: false })
  const button = await vi.waitFor(() =>
    document.querySelector<HTMLElement>('[aria-label="需要更新"] footer button')!,
  )
  // A promise keeps its first result: if Escape closed the dialog, the answer would be `dismissed`
  // despite the click that follows.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  button.click()
  expect(await answer).toBe('confirm')
})
