import type { SalarySetupHealth, SetupChecks } from '../../../../src/core/model/pay/wages'
import { isShopFloor } from '../../../../src/core/model/work/shopFloor'
import type { Api, ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import { since } from '../../../conditions'
import type { AllFields } from '../../../database'
import { membersOf, tiersOn } from '../base/members'
import { ownRows } from '../base/shared'
import { unpaidOutputFilter } from './reprice'

/** The same period as for unpaid output on the dashboard. */
const DAYS_UNPRICED = 13

/** Checks what is still missing for calculating wages. */
function setupHealth(request: ApiRequest): AllFields<SalarySetupHealth> {
  const products = ownRows(request, 'product', { status: 'active' })
  const priced = new Set(ownRows(request, 'tier_price').map(({ product_id }) => product_id))
  const recent = ownRows(request, 'output', { work_date: since(addDays(today(), -DAYS_UNPRICED)) })
  /** These products are listed first, and even if some tiers have a price for them. */
  const unpaid = new Set(recent.filter(unpaidOutputFilter(request)).map(({ product_id }) => product_id))
  const hasTiers = ownRows(request, 'tier', { status: 'active' }).length > 0
  const tierOf = tiersOn(request)
  const paidByPiece = membersOf(request).filter(
    ({ salary_type, factory_role }) => isShopFloor(factory_role) && salary_type === 'piece',
  )
  // Waste products pay no wages.
  const paying = products.filter(({ product_type }) => product_type !== 'waste')
  const checks: AllFields<SetupChecks> = {
    enterprise_profile: { ok: Boolean(request.db.get('factory', request.factoryId)?.name) },
    has_products: { ok: products.length > 0 },
    // Tiers are optional if every product has its own price.
    has_tiers: { ok: hasTiers || (paying.length > 0 && paying.every(({ unit_price }) => unit_price)) },
    has_staff: { ok: membersOf(request).length > 1 },
    products_without_price: products
      .filter(({ unit_price }) => !unit_price)
      .filter(({ id, product_type }) => (priced.has(id) ? unpaid.has(id) : product_type !== 'waste'))
      .sort((one, other) => Number(unpaid.has(other.id)) - Number(unpaid.has(one.id)))
      .map(({ id, name, unit }) => ({ id, name, unit })),
    staff_without_tier: paidByPiece
      .filter(({ id }) => hasTiers && !tierOf.has(id))
      .map(({ id, nickname }) => ({ id, name: nickname })),
  }
  const gaps = checks.products_without_price.length + checks.staff_without_tier.length
  const complete = checks.has_products.ok && checks.has_tiers.ok && checks.has_staff.ok && !gaps
  const empty = !checks.has_products.ok && !checks.has_tiers.ok
  return { overall_status: complete ? 'complete' : empty ? 'empty' : 'partial', checks }
}

/** Endpoint that checks whether wages can be calculated. */
export const addSetupHealthRoutes = (api: Api) => api.get('/factory/setup-health', setupHealth)
