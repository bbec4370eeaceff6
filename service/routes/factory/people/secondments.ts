import type { SecondmentRecord } from '../../../../src/core/model/people/staff'
import { changeAccount } from '../../../accounts'
import type { Api, ApiRequest } from '../../../api'
import { now, today } from '../../../clock'
import { since } from '../../../conditions'
import type { Row, AllFields } from '../../../database'
import { requestedDay, text, allowedWord } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged } from '../../../resource'
import { managedPeople, managedTeams } from '../base/managedPeople'
import { memberOf, membersOf } from '../base/members'
import { type Books, byId, needBoss, ownRow, ownRows } from '../base/shared'
import { steps } from '../base/steps'
import { homeTeams, type Secondment, type TeamMember } from '../base/teams'

/** Whether a secondment applies on a day. If it was ended early, it doesn't apply on the day of ending. */
const appliesOn = ({ start_date, end_date, ended_at }: Secondment, day: string) =>
  start_date <= day && day <= end_date && (!ended_at || day < ended_at.slice(0, 10))

/**
 * Moves seconded people to the other team on their first day and back after the last, so that its leader and
 * rights apply to them. Call it daily and after each change.
 */
export function updateSecondedTeams(books: Books) {
  const { db, factoryId } = books
  for (const row of ownRows(books, 'secondment')) {
    const isThere = row.status === 'active' && appliesOn(row, today())
    if (isThere === Boolean(row.is_there)) continue
    const person = db.get('account', row.user_id)
    const isMember = person?.factory_id === factoryId
    const home = isThere ? (person?.group_id ?? null) : row.from_group_id
    db.change('secondment', row.id, { is_there: isThere, from_group_id: home })
    // If he was moved permanently meanwhile, he stays there.
    if (!isMember || (!isThere && person.group_id !== row.to_group_id)) continue
    const team = isThere ? row.to_group_id : home
    changeAccount(db, person.id, { group_id: team && db.get('group', team) ? team : null })
    // Marks the teams as changed, because devices store their number of members.
    for (const id of [row.from_group_id, row.to_group_id])
      if (id && db.get('group', id)) db.change('group', id, {})
  }
}

/**
 * Ends matching secondments early, including those that haven't started, and moves the people back to their
 * own teams.
 */
export function endSecondments(books: Books, isOver: (loan: Secondment) => boolean) {
  for (const loan of ownRows(books, 'secondment', { status: 'active' }).filter(isOver))
    books.db.change('secondment', loan.id, { status: 'ended', ended_at: now() })
  updateSecondedTeams(books)
}

/**
 * The id of the team in which a person worked on a day; null without a team. The work may be reported after
 * he returned or left.
 */
export function teamOn(books: Books, person: TeamMember, day: string) {
  const lent = ownRows(books, 'secondment', { user_id: person.id }).findLast((row) => appliesOn(row, day))
  return lent ? lent.to_group_id : homeTeams(books)(person)
}

/**
 * The other team that bears a seconded person's wage for a day, and its share of it; undefined if his own
 * team bears all.
 */
export function otherCostBearer(lent: Row<Secondment>[], day: string) {
  const row = lent.findLast((each) => appliesOn(each, day))
  if (!row || row.cost_bearer === 'original') return undefined
  return { team: row.to_group_id, part: row.cost_bearer === 'shared' ? 0.5 : 1 }
}

function secondmentView(request: ApiRequest) {
  const people = byId(membersOf(request))
  const groups = byId(ownRows(request, 'group'))
  return (row: Row<Secondment>): AllFields<Omit<SecondmentRecord, 'worker' | 'target_group'>> => {
    const worker_name = people.get(row.user_id)?.nickname ?? row.worker_name
    return {
      ...row,
      worker_name,
      user_name: worker_name,
      wage_bearer: row.cost_bearer,
      from_group_name: groups.get(row.from_group_id ?? 0)?.name ?? null,
      to_group_name: groups.get(row.to_group_id)?.name ?? null,
      target_group_name: groups.get(row.to_group_id)?.name ?? null,
    }
  }
}

/**
 * Returns a function that formats a secondment. That function returns undefined if the user manages neither
 * the person nor either team.
 */
export function visibleSecondmentView(request: ApiRequest) {
  const [people, teams] = [managedPeople(request), managedTeams(request)]
  const show = secondmentView(request)
  const isOfTeams = ({ from_group_id, to_group_id }: Secondment) =>
    [from_group_id, to_group_id].some((id) => teams?.has(id ?? 0))
  return (row: Row<Secondment>) =>
    request.may('member.read') && (people.has(row.user_id) || isOfTeams(row)) ? show(row) : undefined
}

function createSecondment(request: ApiRequest) {
  needBoss(request)
  const { body, db, factoryId } = request
  const worker = memberOf(request, body.user_id)
  const target = ownRow(request, 'group', body.target_group_id ?? body.to_group_id, '请选择目标班组')
  const start_date = requestedDay(body.start_date, '') || refuse('请输入开始日期')
  const end_date = requestedDay(body.end_date, '') || refuse('请输入结束日期')
  if (end_date < start_date) refuse('结束日期不能早于开始日期')
  if (worker.group_id === target.id) refuse('该员工已在这个班组')
  // Expired secondments don't count, even if nobody ended them.
  const isLent = ownRows(request, 'secondment', {
    user_id: worker.id,
    status: 'active',
    end_date: since(today()),
  })
  if (isLent.length) refuse('该员工已在借调中')
  const row = db.insert('secondment', {
    factory_id: factoryId,
    user_id: worker.id,
    worker_name: worker.nickname,
    from_group_id: worker.group_id ?? null,
    to_group_id: target.id,
    start_date,
    end_date,
    cost_bearer: allowedWord(body.cost_bearer ?? body.wage_bearer, 'original', 'target', 'shared'),
    reason: text(body.reason),
    status: 'active',
  })
  updateSecondedTeams(request)
  return secondmentView(request)(row)
}

/** Endpoints for secondments, which are temporary transfers to another team. */
export function addSecondmentRoutes(api: Api) {
  api.eachDay.push(updateSecondedTeams)
  api.get('/secondments', (request) => {
    const { status = 'all' } = request.query
    const show = visibleSecondmentView(request)
    const rows = ownRows(request, 'secondment')
      .filter((row) => status === 'all' || row.status === status)
      .sort((one, other) => other.created_at.localeCompare(one.created_at) || other.id - one.id)
    return paged(
      rows.flatMap((row) => show(row) ?? []),
      request.query,
      20,
    )
  })
  api.post('/secondments', createSecondment)
  steps(api, '/secondments', 'secondment', {
    end: {
      method: 'put',
      from: ['active'],
      to: 'ended',
      take(row, request) {
        const ended = { ended_at: now() }
        request.db.change('secondment', row.id, { ...ended, status: 'ended' })
        updateSecondedTeams(request)
        return { ...ended, is_there: false }
      },
      view: secondmentView,
    },
  })
}
