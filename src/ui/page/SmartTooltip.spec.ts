/*
 * Mounts the tooltip under fake timers and checks, step by step, which tip is on the page and
 * which ids are stored as seen. The stored list outlives a mount, so it is cleared after each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, type ComponentPublicInstance } from 'vue'
import SmartTooltip from './SmartTooltip.vue'

const SEEN = 'smart_tooltip_seen'
const page = document.body
const box = () => page.querySelector('[role=status]')
/**
 * The async variant also lets promises run between timers, so that Vue has updated the page before
 * the next check.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function show(tips: Array<string | { id: string; text: string }>) {
  const host = page.appendChild(document.createElement('div'))
  return createApp(SmartTooltip, { tips }).mount(host) as ComponentPublicInstance & { reset(): void }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  page.replaceChildren()
  localStorage.clear()
  vi.useRealTimers()
})

it('shows each tip once, one after another, until they are reset', async () => {
  // This isn't valid JSON and has to count as nothing seen, so both tips still appear.
  localStorage.setItem(SEEN, 'no list')
  const tooltip = show(['先记工', '再对账'])
  await wait(2999)
  expect(box()?.textContent).toContain('先记工')
  expect(box()?.className).toContain('visible')
  await wait(301)
  expect(box()).toBeNull()
  await wait(500)
  expect(box()?.textContent).toContain('再对账')
  await wait(4000)
  expect(box()).toBeNull()
  // Tips given as plain strings are stored under their position, counted from 0.
  expect(localStorage.getItem(SEEN)).toBe('["smart-tip-0","smart-tip-1"]')

  tooltip.reset()
  await wait(50)
  expect(box()?.textContent).toContain('先记工')
})

it('skips tips that were seen before, and shows the next one after a tip is closed', async () => {
  localStorage.setItem(SEEN, '["a"]')
  show([
    { id: 'a', text: '甲' },
    { id: 'b', text: '乙' },
    { id: 'c', text: '丙' },
  ])
  await wait(100)
  expect(box()?.textContent).toContain('乙')
  page.querySelector('button')!.click()
  await wait(800)
  expect(box()?.textContent).toContain('丙')
  // The third tip is on the page by now but not in the list: appearing alone doesn't mark a tip as
  // seen.
  expect(localStorage.getItem(SEEN)).toBe('["a","b"]')
})
