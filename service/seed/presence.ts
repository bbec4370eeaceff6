/*
 * Explains who is not at work and why. Days without a punch become approved leave or an absence,
 * and a few requests for coming days are added in other states. It therefore needs the complete
 * attendance list before it starts. Secondments and people who have left follow, each written by
 * its own function from the same history.
 */
import type { ExitType, SecondmentBearer } from '../../src/core/model/people/staff'
import { type Account, NEW_ACCOUNT } from '../accounts'
import { addDays, today } from '../clock'
import type { Row } from '../database'
import { updateSecondedTeams } from '../routes/factory/people/secondments'
import type { Chronicle } from './chronicle'
import type { Worker } from './people'

const REASONS = [
  ['事假', '家里装修，要在场'],
  ['调休', '上周日加过班'],
  ['病假', '发烧，去医院看看'],
  ['年假', '陪孩子回老家'],
] as const

/** Leave, absences, secondments, and people who have left. */
export function seedPresence(
  history: Chronicle,
  workers: Worker[],
  attendance: { user_id: number; punch_date: string }[],
  teams: Row<{ name: string }>[],
  boss: Account,
) {
  const { add, days, at } = history
  const yesterday = addDays(today(), -1)
  const leave = (
    { id, nickname }: Worker,
    place: number,
    [start_date, end_date]: [string, string],
    status: string,
  ) => {
    const [type, reason] = REASONS[place % REASONS.length]!
    // The request is dated two days before the leave, but no later than yesterday: sorting the two
    // dates as text puts the earlier one first. Leave in three days would give tomorrow, so
    // yesterday is used. The place shifts the time of day, so that requests don't all share one.
    add('leave_request', {
      user_id: id,
      user_name: nickname,
      type,
      reason,
      start_date,
      end_date,
      status,
      reject_reason: status === 'rejected' ? '月底赶货，请改下周' : null,
      decided_by: status === 'pending' ? null : boss.id,
      created_at: at([addDays(start_date, -2), yesterday].sort()[0]!, 1080 - (place % 50) * 7),
    })
  }
  // Worker and day joined into one text make a key that a set can compare by value.
  const attended = new Set(attendance.map(({ user_id, punch_date }) => `${user_id} ${punch_date}`))
  let place = 0
  // Today is left out, because a punch that is missing now doesn't yet mean an absence.
  for (const day of days.filter((each) => each < today()))
    for (const worker of workers) {
      if (attended.has(`${worker.id} ${day}`)) continue
      // The test uses the place before it is raised, while leave receives the raised one. Gaps 0,
      // 3 and 6 become absences and the others approved leave.
      if (place++ % 3) leave(worker, place, [day, day], 'approved')
      else
        add('attendance', {
          user_id: worker.id,
          username: worker.nickname,
          punch_date: day,
          punch_in: null,
          punch_out: null,
          shift_end: null,
          status: 'absent',
          late_minutes: 0,
          early_minutes: 0,
          fine_amount: 0,
          created_at: at(day, 1200),
        })
    }
  const soon = addDays(today(), 3)
  leave(workers[5]!, 2, [soon, soon], 'rejected')
  leave(workers[2]!, 0, [soon, addDays(soon, 2)], 'pending')
  leave(workers[11]!, 1, [soon, soon], 'pending')
  // From 7 to 11 days after today, both included, which makes five days.
  leave(workers[8]!, 3, [addDays(soon, 4), addDays(soon, 8)], 'pending')

  seedSecondments(history, workers, teams)
  seedExits(history)
}

function seedSecondments(
  { add, at, db, factoryId }: Chronicle,
  workers: Worker[],
  teams: Row<{ name: string }>[],
) {
  // Both from and until count days from today, and a secondment that ends today is still active.
  // The target is the team before the worker's own in the list. For the first team, or a worker
  // whose team isn't found, the index is negative and gives undefined, so the last team is taken.
  const addSecondment = (
    worker: Worker,
    from: number,
    until: number,
    cost_bearer: SecondmentBearer,
    reason: string,
  ) => {
    const start_date = addDays(today(), from)
    // To the neighbouring team.
    const target = teams[teams.findIndex(({ id }) => id === worker.group_id) - 1] ?? teams.at(-1)!
    add('secondment', {
      user_id: worker.id,
      worker_name: worker.nickname,
      from_group_id: worker.group_id ?? null,
      to_group_id: target.id,
      start_date,
      end_date: addDays(today(), until),
      cost_bearer,
      reason,
      status: until < 0 ? 'ended' : 'active',
      created_at: at(addDays(start_date, -1), 990),
    })
  }
  addSecondment(workers[7]!, -30, -12, 'original', '月底发货，包装人手不够')
  addSecondment(workers[13]!, -9, 20, 'target', '新模具试产')
  addSecondment(workers[10]!, -12, 2, 'shared', '赶出口订单')
  // Called once after all three rows exist, so that it can take every one of them into account.
  updateSecondedTeams({ db, factoryId })
}

function seedExits({ db, factoryId, add, days, first, at }: Chronicle) {
  const addExit = (name: string, phone: string, type: ExitType, back: number, reason: string) => {
    // The share code ends in the last two digits of the phone number: 51 gives 620551, apart from
    // the codes from 620400 on that the colleagues get.
    const { id } = db.insert('account', {
      ...NEW_ACCOUNT,
      created_at: first,
      username: name,
      nickname: name,
      phone,
      share_code: `6205${phone.slice(-2)}`,
    })
    // A history shorter than the requested number of days falls back to its first day: 14 days
    // back in a history of ten gives the tenth from the end.
    const date = days.at(-Math.min(back, days.length))!
    add('exit', {
      factory_id: factoryId,
      user_id: id,
      worker_name: name,
      phone,
      factory_role: 'worker',
      group_id: null,
      joined_at: first,
      type,
      date,
      reason,
      status: 'left',
      created_at: at(date, 1050),
    })
  }
  addExit('邓小芳', '13900000151', 'exit', 14, '回老家照顾老人')
  addExit('何家豪', '13900000152', 'fire', 6, '多次旷工，谈话后没有改正')
}
