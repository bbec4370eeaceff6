import { changeAccount } from '../../../accounts'
import { today } from '../../../clock'
import type { Row } from '../../../database'
import { type Books, ownRows } from '../base/shared'
import { homeTeams, type Secondment, type Standing } from '../base/teams'

/** Ended early, it was over on the day before. */
const holdsOn = ({ start_date, end_date, ended_at }: Secondment, day: string) =>
  start_date <= day && day <= end_date && (!ended_at || day < ended_at.slice(0, 10))

/**
 * Whoever is lent stands with the team that he works in, from the first to the last day: its leader reports for him, its
 * rights are his. To be seen to when a day begins, and when somebody is lent or comes back.
 */
export function placeLent(books: Books) {
  const { db, factoryId } = books
  for (const row of ownRows(books, 'secondment')) {
    const isThere = row.status === 'active' && holdsOn(row, today())
    if (isThere === Boolean(row.is_there)) continue
    const person = db.get('account', row.user_id)
    const isMember = person?.factory_id === factoryId
    const home = isThere ? (person?.group_id ?? null) : row.from_group_id
    db.change('secondment', row.id, { is_there: isThere, from_group_id: home })
    // Moved for good meanwhile, he stays where he is.
    if (!isMember || (!isThere && person.group_id !== row.to_group_id)) continue
    const team = isThere ? row.to_group_id : home
    changeAccount(db, person.id, { group_id: team && db.get('group', team) ? team : null })
    // Devices keep each team with its head count.
    for (const id of [row.from_group_id, row.to_group_id])
      if (id && db.get('group', id)) db.change('group', id, {})
  }
}

/** The team in which somebody worked on a day: work may be told when he is back, or gone. */
export function teamOn(books: Books, person: Standing, day: string) {
  const lent = ownRows(books, 'secondment', { user_id: person.id }).findLast((row) => holdsOn(row, day))
  return lent ? lent.to_group_id : homeTeams(books)(person)
}

/** Which part of a day's wage another team bears than the one that somebody belongs to. */
export function borneElsewhere(lent: Row<Secondment>[], day: string) {
  const row = lent.findLast((each) => holdsOn(each, day))
  if (!row || row.cost_bearer === 'original') return undefined
  return { team: row.to_group_id, part: row.cost_bearer === 'shared' ? 0.5 : 1 }
}
