import { expect, it } from 'vitest'
import { changedRoles, ticksOf } from './basicRights'

it('saves only the changed ticks, and keeps what was changed elsewhere meanwhile', () => {
  const seen = ticksOf({ worker: ['can_submit_record'], finance: ['can_view_reports'] })
  const ticked = ticksOf({ worker: ['can_submit_record', 'invite_staff'], finance: ['can_view_reports'] })
  // Meanwhile, another manager has let workers read records, and taken the reports from finance.
  const now = { worker: ['can_submit_record', 'can_view_records'], finance: [] }
  expect(changedRoles([seen], ticked, now)).toEqual([
    { role: 'worker', perm_keys: ['can_submit_record', 'can_view_records', 'invite_staff'] },
  ])
  expect(changedRoles([seen], seen, now)).toEqual([])
  // The tick was saved although the response was lost, and is removed again.
  const saved = { ...now, worker: ['can_submit_record', 'invite_staff'] }
  expect(changedRoles([seen, ticked], seen, saved)).toEqual([
    { role: 'worker', perm_keys: ['can_submit_record'] },
  ])
})

it('saves every role if the service returned no rights', () => {
  const none = ticksOf(undefined)
  expect(changedRoles([none], none, undefined).map(({ perm_keys }) => perm_keys)).toEqual(
    Array.from({ length: 6 }, () => []),
  )
})
