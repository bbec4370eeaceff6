/*
 * Tests `isOwnPath` with one table of accepted and refused paths.
 */
import { expect, it } from 'vitest'
import { isOwnPath } from './returnPath'

// `%j` prints each path as JSON, so the tab, the newline and the empty string stay visible in test
// names.
it.each([
  ['/', true],
  ['/records?month=2027-01#today', true],
  ['/login?ref=KVR200', true],
  ['//elsewhere.example', false],
  ['/\\elsewhere.example', false],
  ['/\t/elsewhere.example', false],
  ['/\n/elsewhere.example', false],
  ['https://elsewhere.example', false],
  ['javascript:alert(1)', false],
  ['home', false],
  ['', false],
])('%j is a path of this application: %s', (path, own) => expect(isOwnPath(path)).toBe(own))
