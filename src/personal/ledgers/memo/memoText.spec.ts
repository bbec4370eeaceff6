/*
 * Checks how a memo's title and preview divide its text between them, so that a list showing both
 * doesn't repeat the first line.
 */
import { expect, it } from 'vitest'
import { memoDisplayTitle, memoPreviewText } from './memoText'

// A typed title stays whole, but one taken from the content is cut to 40 characters.
it.each([
  ['', '买菜\n鸡蛋 牛奶', '买菜', '鸡蛋 牛奶'],
  [null, '买菜\r\n鸡蛋\r\n牛奶', '买菜', '鸡蛋\n牛奶'],
  ['', '买菜', '买菜', ''],
  ['周报', '周报\n\n写完发给老板', '周报', '写完发给老板'],
  ['周报', '写完发给老板', '周报', '写完发给老板'],
  ['长'.repeat(60), '正文', '长'.repeat(60), '正文'],
  ['', '长'.repeat(60), '长'.repeat(40), ''],
  ['周报', '字'.repeat(300), '周报', `${'字'.repeat(120)}…`],
  ['  ', '', '无标题', ''],
])('splits into title and preview: title %j, content %j', (title, content, shownTitle, preview) => {
  expect(memoDisplayTitle({ title, content })).toBe(shownTitle)
  expect(memoPreviewText({ title, content })).toBe(preview)
})
