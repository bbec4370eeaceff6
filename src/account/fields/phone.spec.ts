/*
 * Checks phone number clean-up, including that "86" without a plus sign is dropped only before a
 * full eleven-digit number.
 */
import { expect, it } from 'vitest'
import { cleanPhone } from './phone'

it.each([
  ['138 0000 0001', '13800000001'],
  ['+86 138-0000-0001', '13800000001'],
  ['86 138 0000 0001', '13800000001'],
  ['138000000019', '13800000001'],
  ['86', '86'],
  ['\u202d138 0000 0001\u202c', '13800000001'],
  ['１３８００００００01', '13800000001'],
  ['#100003', '100003'],
])('reads the number %s as %s', (typed, phone) => expect(cleanPhone(typed)).toBe(phone))
