/*
 * Opens overlays in mixed layers and closes them one by one to check their order.
 */
import { expect, it, vi } from 'vitest'
import { closeTopOverlay, hasOpenOverlay, registerOverlay } from './overlays'

it('closes the topmost overlay first, even if a lower one was opened later', () => {
  const closed = vi.fn()
  const close = (name: string, layer?: 'page' | 'cover') => {
    const removeOverlay = registerOverlay(() => (closed(name), removeOverlay()), layer)
  }
  close('splash', 'cover')
  close('notice')
  close('level', 'page')
  // Goes above "notice" but below "splash", because a newcomer tops its own layer only.
  close('question')
  while (hasOpenOverlay()) closeTopOverlay()
  expect(closed.mock.calls.flat()).toEqual(['splash', 'question', 'notice', 'level'])
})
