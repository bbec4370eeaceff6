/*
 * Checks that one stored setting governs tone and vibration together, and that toggling it stores
 * and applies the opposite at once.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const vibrate = vi.fn()
/**
 * Every tone fails here, so the expected pulses also show that a missing sound does not stop the
 * vibration.
 */
const audio = vi.fn(function () {
  throw new Error('no sound on this device')
})

beforeEach(() => {
  vi.resetModules()
  vi.clearAllMocks()
  vi.stubGlobal('AudioContext', audio)
  vi.stubGlobal('navigator', { vibrate })
})

it.each([
  [null, true],
  ['true', true],
  ['false', false],
  ['1', false],
])('with the stored setting %s, a tap vibrates: %s', async (stored, felt) => {
  if (stored === null) localStorage.removeItem('tlx_feedback_enabled')
  else localStorage.setItem('tlx_feedback_enabled', stored)
  // Imported only now, because the module reads the stored setting while it loads.
  const { useFeedback } = await import('./feedback')
  const feedback = useFeedback()
  feedback.playTap()
  feedback.vibrate()
  expect([audio.mock.calls.length > 0, vibrate.mock.calls]).toEqual([felt, felt ? [[8], [10]] : []])

  feedback.toggle()
  expect(localStorage.getItem('tlx_feedback_enabled')).toBe(String(!felt))
  vibrate.mockClear()
  feedback.playError()
  expect(vibrate.mock.calls).toEqual(felt ? [] : [[20]])
})
