import { expect, it } from 'vitest'
import { avatarColor } from './avatarColor'

it.each([
  ['abc', 'var(--green)'],
  ['张三', 'var(--orange)'],
  ['Administrator', 'var(--red)'],
  ['', 'var(--text-tertiary)'],
])('gives %s its own colour', (name, color) => {
  expect(avatarColor(name)).toBe(color)
})
