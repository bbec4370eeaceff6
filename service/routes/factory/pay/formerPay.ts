/*
 * Offers corrections for pay that was calculated by terms changed since, and applies one on
 * request. Both endpoints search for the corrections afresh through SOURCES, so none are stored
 * between listing and applying. The listing works out the difference in a dry run, while the
 * second endpoint finds the chosen correction by its key and really replaces the terms.
 */
import type { FormerPay, FormerPayQuery, PayRuleKind } from '../../../../src/core/model/pay/wages'
import type { Api, ApiRequest } from '../../../api'
import { monthsBetween } from '../../../clock'
import { number, sum, text, without } from '../../../fields'
import { refuse } from '../../../refusal'
import { audit, isBoss, needBoss, yuanOf } from '../base/shared'
import { formerFines } from './formerFines'
import { formerPrices } from './formerPrices'
import { formerAllowances, formerSalaryRules } from './formerRules'
import { formerWages } from './formerWages'
import { payLines, peopleToPay, personOf } from './payLines'
import type { FormerPayCorrection } from './replaceable'
import { updateWages } from './statements'

type Source = (request: ApiRequest, query: FormerPayQuery) => FormerPayCorrection[]
/** Only the boss may correct terms that apply to everyone. */
const byBoss =
  (source: Source): Source =>
  (request, query) => {
    // Runs when the source is called, so for these kinds even the listing is refused to others.
    needBoss(request)
    return source(request, query)
  }
/**
 * Prices and wages are open to everyone with the permission; for them, `replace` still guards the
 * user's own pay.
 */
const SOURCES: Record<PayRuleKind, Source> = {
  prices: formerPrices,
  wages: formerWages,
  allowances: byBoss(formerAllowances),
  attendance: byBoss(formerSalaryRules),
  fines: byBoss(formerFines),
}

function findCorrections(request: ApiRequest, { of, user_id, product_id, tier_id }: Record<string, unknown>) {
  const source = Object.entries(SOURCES).find(([name]) => name === of)?.[1] ?? refuse('没有这项')
  // A missing id or 0 becomes undefined, which means no restriction.
  const id = (value: unknown) => number(value) || undefined
  return source(request, { user_id: id(user_id), product_id: id(product_id), tier_id: id(tier_id) })
}

/** Wages of one person or everyone for the months of the correction, without deducted advances. */
function wagesFen(request: ApiRequest, { from, until }: FormerPayCorrection, userId?: number) {
  // Created on each call, so that the sum after a replacement isn't taken from lists read before
  // it.
  const linesOf = payLines(request, userId)
  return sum(monthsBetween(from, until), (month) =>
    sum(userId ? [personOf(request, userId)] : peopleToPay(request, month), (person) =>
      sum(linesOf(person, month).lines, ({ kind, fen }) => (kind === 'advance' ? 0 : fen)),
    ),
  )
}

function differenceOf(request: ApiRequest, former: FormerPayCorrection) {
  // A source that already knows the difference saves the two calculations below.
  if (former.difference !== undefined) return former.difference
  const wages = () => wagesFen(request, former, former.user_id)
  const before = wages()
  const after = request.db.dryRun(() => {
    former.replace()
    return wages()
  })
  return yuanOf(after - before)
}

/** Applies the current terms. Refuses if this raises the user's own wages, unless he is the boss. */
function replace(request: ApiRequest, former: FormerPayCorrection) {
  // For the boss both sums are 0, so the comparison below can't refuse him.
  const own = () => (isBoss(request) ? 0 : wagesFen(request, former, request.user.id))
  const before = own()
  former.replace()
  // Corrections without `concerned` have to update the wages in their own `replace`, as those for
  // fines do.
  for (const id of former.concerned?.() ?? [])
    for (const month of monthsBetween(former.from, former.until)) updateWages(request, id, month)
  // Can't be checked earlier, because the effect on his wages shows only after the recalculation.
  // Equal or lower wages pass.
  if (own() > before) refuse('这也会让您自己的工资变多，请由上级更正', 403)
  const { about, from, until, was, now } = former
  audit(request, '工资', `${about} ${from} 至 ${until} 由${was} 更正为${now}`)
}

/**
 * Endpoints that list wages and fines calculated by a rule that has changed since, and recalculate them by
 * the current one.
 */
export function addFormerPayRoutes(api: Api) {
  const manages = 'salary.rate.manage'
  api.get('/factory/former-pay', (request) => {
    request.demand(manages)
    const list = findCorrections(request, request.query)
      .map((former): FormerPay => ({
        ...without(former, 'replace', 'about', 'concerned'),
        difference: differenceOf(request, former),
      }))
      .filter(({ difference }) => difference)
    // Corrections that change no wages were filtered out, so they don't count here either.
    return { list, total: list.length }
  })
  api.post('/factory/former-pay/replace', (request) => {
    request.demand(manages)
    const former = findCorrections(request, request.body).find(({ key }) => key === text(request.body.key))
    // A repeated request finds nothing to correct.
    if (!former) return { replaced: false }
    // The client sends back the new terms it displayed. If they have changed in the meantime, the
    // user would be confirming something he hasn't seen.
    if (former.now !== text(request.body.now)) refuse('刚被他人修改，请核对后再更正')
    replace(request, former)
    return { replaced: true }
  })
}
