/*
 * Checks the log's limit and order in local storage, and which text is offered for copying.
 */
import { beforeEach, expect, it } from 'vitest'
import { addToFeedbackLog, readFeedbackLog, textToCopy } from './feedbackLog'

const entry = (content: string, status: 'received' | 'pending') => ({
  nickname: '工友',
  phone: null,
  feedback_type: 'problem' as const,
  content,
  rating: 0,
  status,
})

// The log outlives a test, so each one starts with empty storage.
beforeEach(() => localStorage.clear())

it('keeps the newest fifty messages, also after an invalid log', () => {
  // Valid JSON but not an array, which must be read as an empty log.
  localStorage.tlx_feedback_log = '{"not":"a list"}'
  let log = readFeedbackLog()
  for (let count = 1; count <= 52; count++) log = addToFeedbackLog(log, entry(`第${count}条`, 'received'))
  // Reads the storage again, not the returned log. Of 52 messages, numbers 52 down to 3 remain.
  expect(readFeedbackLog().map(({ content }) => content)).toEqual(
    Array.from({ length: 50 }, (_, index) => `第${52 - index}条`),
  )
})

it('copies the text of the form, or else the message that couldn’t be sent', () => {
  const failed = addToFeedbackLog([], entry('打不开', 'pending'))
  expect(textToCopy('feature', ' 加个按钮 ', failed)).toBe('【功能建议】加个按钮')
  expect(textToCopy('feature', ' ', failed)).toBe('【问题反馈】打不开')
  // Only the newest entry counts: the older unsent message is no longer offered once a later one
  // was received.
  expect(textToCopy('feature', '', addToFeedbackLog(failed, entry('好了', 'received')))).toBe('')
})
