/*
 * Keeps members' reputation scores as a list of monthly changes and works out a score from them on
 * request. Scoring a month writes one change per person, with points for attendance, quality and
 * output; reading starts at 60 and adds the changes by month. No total is stored, so a replaced
 * change takes effect in the totals by itself.
 */
import type { ReputationLog, ReputationRow } from '../../../../src/core/model/people/reputation'
import type { Api, ApiRequest } from '../../../api'
import { monthOf, now, today } from '../../../clock'
import { within } from '../../../conditions'
import type { AllFields } from '../../../database'
import { sum } from '../../../fields'
import { paged } from '../../../resource'
import { type Books, groupBy, needBoss, ownRows } from '../base/shared'
import { memberOf, membersOf } from '../base/members'

declare module '../../../database' {
  interface Kinds {
    reputation_change: Change
  }
}

/** How one month changed a person's score. */
type Change = {
  user_id: number
  month: string
  score_change: number
  reason: string
}

/** Everyone's initial score. */
const FIRST_SCORE = 60

const levelOf = (score: number) =>
  score >= 90 ? 'platinum' : score >= 80 ? 'gold' : score >= 70 ? 'silver' : 'bronze'

/**
 * Limits the score to 0–100 after each change, so the order counts: 99 with +5 and then -3 gives
 * 97, but with -3 first it gives 100.
 */
const added = (score: number, { score_change }: Change) => Math.min(100, Math.max(0, score + score_change))
const scoreOf = (changes: Change[] = []) => changes.reduce(added, FIRST_SCORE)

const byMonth = (one: Change, other: Change) => one.month.localeCompare(other.month)
/**
 * Both the totals and the log rely on this order by month, because of the limits in `added`.
 */
const changesOf = (books: Books) =>
  groupBy(ownRows(books, 'reputation_change').sort(byMonth), ({ user_id }) => user_id)

const signed = (points: number) => (points > 0 ? `+${points}` : String(points))

/**
 * Scores everyone who has attendance records or output in the month, except the boss. Repeating it replaces
 * the month's scores. Returns the number of people.
 */
export function scoreMonth(books: Books, month: string, created_at = now()) {
  const punches = groupBy(ownRows(books, 'attendance', { punch_date: within(month) }), (row) => row.user_id)
  const output = groupBy(ownRows(books, 'output', { work_date: within(month) }), (row) => row.user_id)
  const known = groupBy(ownRows(books, 'reputation_change', { month }), (row) => row.user_id)
  const daysOf = (userId: number) => new Set(output.get(userId)?.map(({ work_date }) => work_date)).size
  // Average number of distinct output days per person with output. Dividing by 1 when there is
  // none avoids 0 / 0.
  const usualDays = sum(output.keys(), daysOf) / (output.size || 1)

  const people = membersOf(books).filter(({ factory_role, id }) => {
    const hasWorked = punches.has(id) || output.has(id)
    return factory_role !== 'boss' && hasWorked
  })
  for (const { id } of people) {
    const days = punches.get(id) ?? []
    const missed = days.filter(({ status }) => status === 'absent').length
    const unpunctual = days.filter(({ status }) => status === 'late' || status === 'early').length
    const made = output.get(id) ?? []
    const bad = made.filter(({ quality }) => quality !== 'good').length
    // Two absences and one late day give -7; four absences would give -12 but stop at -10. One bad
    // entry in 20 is exactly 5% and costs nothing, two cost 3 points. Without punches or output,
    // the part concerned is 0.
    const points = {
      出勤: !days.length ? 0 : missed + unpunctual ? Math.max(-10, -3 * missed - unpunctual) : 2,
      品质: !made.length ? 0 : !bad ? 2 : bad / made.length > 0.05 ? -3 : 0,
      产量: made.length && daysOf(id) >= usualDays ? 1 : 0,
    }
    const scored = {
      created_at,
      score_change: sum(Object.values(points), (each) => each),
      reason: `${month} 月度评分：${Object.entries(points)
        .map(([name, each]) => `${name} ${signed(each)}`)
        .join('，')}`,
    }
    // `known` was read before the loop and holds the month's earlier changes, so a second run
    // overwrites the entry instead of adding one.
    const before = known.get(id)?.[0]
    if (before) books.db.change('reputation_change', before.id, scored)
    else books.db.insert('reputation_change', { factory_id: books.factoryId, user_id: id, month, ...scored })
  }
  return people.length
}

/**
 * Equal scores are ordered by id, which keeps the pages stable between requests.
 */
function rank(request: ApiRequest) {
  needBoss(request)
  const changes = changesOf(request)
  const rows = membersOf(request)
    .filter(({ factory_role }) => factory_role !== 'boss')
    .map(({ id, nickname, factory_role }): AllFields<ReputationRow> => {
      const reputation_score = scoreOf(changes.get(id))
      return {
        id,
        name: nickname,
        factory_role,
        reputation_score,
        reputation_level: levelOf(reputation_score),
      }
    })
    .sort((one, other) => Number(other.reputation_score) - Number(one.reputation_score) || one.id - other.id)
  return paged(rows, request.query, 50)
}

/**
 * Without a usable `targetUserId`, which includes 0, members get their own log; anyone else's
 * needs the boss.
 */
function listChanges(request: ApiRequest) {
  const { targetUserId, p, ps } = request.query
  const userId = Number(targetUserId) || request.user.id
  if (userId !== request.user.id) needBoss(request)
  let score = FIRST_SCORE
  const rows = (changesOf(request).get(memberOf(request, userId).id) ?? []).map(
    (change): AllFields<ReputationLog> => {
      // Totals are built up from the oldest change; only afterwards is the list reversed to show
      // the newest first.
      score = added(score, change)
      return { ...change, total_score: score }
    },
  )
  return paged(rows.reverse(), { page: p, pageSize: ps }, 50)
}

/** Endpoints for the members' reputation scores. */
export function addReputationRoutes(api: Api) {
  api.get('/factory/reputation', (request) => {
    const reputation_score = scoreOf(changesOf(request).get(request.user.id))
    return { reputation_score, reputation_level: levelOf(reputation_score) }
  })
  api.get('/factory/reputation/list', rank)
  api.get('/factory/reputation/logs', listChanges)
  api.post('/factory/reputation/calculate', (request) => {
    needBoss(request)
    return { message: `已完成 ${scoreMonth(request, monthOf(today()))} 人的月度评分` }
  })
}
