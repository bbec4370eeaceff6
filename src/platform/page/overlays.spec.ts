import { expect, it, vi } from 'vitest'
import { closeTopOverlay, hasOpenOverlay, layOver } from './overlays'

it('closes what is seen on top, also where something opened later lies under it', () => {
  const closed = vi.fn()
  const close = (name: string, height?: 'page' | 'cover') => {
    const lift = layOver(() => (closed(name), lift()), height)
  }
  close('splash', 'cover')
  close('notice')
  close('level', 'page')
  close('question')
  while (hasOpenOverlay()) closeTopOverlay()
  expect(closed.mock.calls.flat()).toEqual(['splash', 'question', 'notice', 'level'])
})
