/*
 * Runs `validatePassword` on passwords at the edges of its rules and compares the whole result, so
 * `valid` has to be true exactly when the message is empty.
 */
import { expect, it } from 'vitest'
import { validatePassword } from './passwordRule'

const LENGTH = '密码长度须为8-20位'
const SPACE = '密码不能包含空格'

// The order of the rules matters: "ab 1234" has 7 characters and a space but gets the length
// error, while "ab 12345" has 8 and reaches the space rule.
it.each([
  ['a1234567', ''],
  ['Ab1!Ab1!Ab1!Ab1!Ab1!', ''],
  ['Ab1!Ab1!Ab1!Ab1!Ab1!x', LENGTH],
  ['ab 1234', LENGTH],
  ['ab 12345', SPACE],
  ['ab　12345', SPACE],
  ['ab\u00a012345', SPACE],
  ['我的密码一二三12', '密码必须包含至少一个字母'],
  ['ａｂｃｄ12345', '密码必须包含至少一个字母'],
  ['abcdefgh', '密码必须包含至少一个数字'],
  ['abcdefg１', '密码必须包含至少一个数字'],
  ['ABCD1234', '密码过于简单，请更换为更复杂的密码'],
  [undefined, LENGTH],
])('password "%s" gives the error "%s"', (password, message) =>
  expect(validatePassword(password)).toEqual({ valid: !message, message }),
)
