/*
 * Checks that a label code comes out in its plain form, while other text keeps its characters.
 */
import { expect, it } from 'vitest'
import { typedCode } from './typedCode'

it.each([
  ['TLX：P：12', 'TLX:P:12'],
  [' tlx:w: 7 ', 'TLX:W:7'],
  ['ＴＬＸ：Ｐ：１２', 'TLX:P:12'],
  [' https://example.com/a：B ', 'https://example.com/a：B'],
])('%j is read as %j', (typed, code) => expect(typedCode(typed)).toBe(code))
