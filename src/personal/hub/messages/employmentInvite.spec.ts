/*
 * Checks which message contents yield an invitation id, and that a bad answer is rejected. Text
 * that isn't JSON must give undefined instead of throwing.
 */
import { expect, it } from 'vitest'
import type { InviteDecision } from '@/core/model/messages'
import { inviteIn, respondEmploymentInvite } from './employmentInvite'

it.each([
  ['{"invite_id": 12}', 12],
  ['{"invite_id": "12"}', 12],
  ['{"invite_id": 0}', undefined],
  ['{"invite_id": 1.5}', undefined],
  ['一封信', undefined],
  ['', undefined],
])('reads from the content %s the invitation %s', (content, id) => {
  expect(inviteIn({ type: 'employment_invite', content })).toBe(id)
  expect(inviteIn({ type: 'notice', content })).toBeUndefined()
})

it('rejects an invalid invitation id or decision', async () => {
  // Both checks come before the outbox call, so an invalid answer is never queued.
  await expect(respondEmploymentInvite(0, 'accept')).rejects.toThrow('invalid employment invite id')
  await expect(respondEmploymentInvite(1, 'maybe' as InviteDecision)).rejects.toThrow(
    'invalid employment invite decision',
  )
})
