import { expect, it } from 'vitest'
import { avatarColor } from './avatarColor'

// Fixed expected colours catch a change to the hash or to the palette's order.
it.each([
  ['abc', 'var(--green)'],
  ['张三', 'var(--orange)'],
  ['Administrator', 'var(--red)'],
  ['', 'var(--text-tertiary)'],
])('gives the name "%s" the colour %s', (name, color) => {
  expect(avatarColor(name)).toBe(color)
})
