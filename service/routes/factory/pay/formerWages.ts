import { wageText } from '../../../../src/core/model/pay/agreedWage'
import type { FormerPayQuery } from '../../../../src/core/model/pay/wages'
import type { Account } from '../../../accounts'
import type { ApiRequest } from '../../../api'
import { lastMonths, monthAfter, monthOf, monthsBetween, today } from '../../../clock'
import { between } from '../../../conditions'
import { text } from '../../../fields'
import * as terms from '../../../payTerms'
import { managedPeople, managedMember } from '../base/managedPeople'
import { membersOf } from '../base/members'
import { ownRows } from '../base/shared'
import type { FormerPayCorrection } from './replaceable'
import { isMonthClosed, MONTHS_BACK } from './payMonths'
import { reprice } from './reprice'
import { updateWages } from './statements'

/** The first day whose wage can still be corrected. Approved months are final. */
function openSince(request: ApiRequest, { id, joined_at }: Account) {
  const joined = text(joined_at).slice(0, 10)
  const months = lastMonths(MONTHS_BACK).filter((month) => month >= monthOf(joined))
  const last = months.findLast((month) => isMonthClosed(request, id, month))
  const open = `${last ? monthAfter(last) : (months[0] ?? monthOf(today()))}-01`
  return open > joined ? open : joined
}

function ofPerson(request: ApiRequest, person: Account): FormerPayCorrection[] {
  const parties = { user_id: person.id, factory_id: request.factoryId }
  return terms.formerWages(request.db, parties, openSince(request, person)).map((former) => {
    const { from, until } = former
    return {
      key: `${person.id} ${from}`,
      about: `${person.nickname}的工资`,
      user_id: person.id,
      user_name: person.nickname,
      from,
      until,
      what: '',
      was: wageText(former.terms),
      now: wageText(person),
      replace() {
        terms.replaceFormerWage(request.db, parties, former)
        // After a wrong pay type, the amounts of the output records are wrong too.
        reprice(request, ownRows(request, 'output', { user_id: person.id, work_date: between(from, until) }))
        for (const month of monthsBetween(from, until)) updateWages(request, person.id, month)
      },
    }
  })
}

/** Days of open months that are paid by a former wage, for one person or for all whom the user manages. */
export function formerWages(request: ApiRequest, { user_id }: FormerPayQuery) {
  const people = managedPeople(request)
  const selected = user_id
    ? [managedMember(request, user_id)]
    : membersOf(request).filter(({ id }) => people.has(id))
  return selected.flatMap((person) => ofPerson(request, person))
}
