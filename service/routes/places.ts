/*
 * Lets independent workers maintain their own products and work places. Both are registered as
 * resources of the user, and their check functions turn the request into the fields to store or
 * refuse it. Places can't be deleted. They are archived through a separate route, and saving one
 * with an active status brings it back.
 */
import { weighedIn } from '../../src/core/format/units'
import type { Api } from '../api'
import { now } from '../clock'
import { amountFen, number, text } from '../fields'
import { refuse } from '../refusal'
import { type StoredFields, resource } from '../resource'
import type { WorkPlaceFields, WorkProduct } from '../workBook'

/**
 * In fen, which makes 100,000 yuan. The refusal message for the daily rate names the same limit,
 * so change both together.
 */
const MAX_DAILY_RATE_FEN = 10_000_000

/** Endpoints for an independent worker's own products and work places. */
export function addPlaceAndProductRoutes(api: Api) {
  resource(api, '/independent/products', 'work_product', {
    of: 'user',
    check({ price, unit_price: storedPrice, ...fields }): StoredFields<WorkProduct> {
      const unitPrice = number(price ?? storedPrice)
      const name = text(fields.product_name ?? fields.name, 'place')
      if (!name) refuse('请输入产品名称')
      // The range is tested positively and then negated, so that NaN is refused too. With "price <
      // 0 || price > max", NaN would pass.
      if (!(unitPrice >= 0 && unitPrice <= 1_000_000)) refuse('请输入有效单价')
      const unit = text(fields.unit, 'sign')
      return {
        product_name: name,
        unit_price: unitPrice,
        ...(fields.piece_rate_type === 'weight'
          ? { piece_rate_type: 'weight', unit: weighedIn(unit) }
          : { piece_rate_type: 'quantity', unit: unit || '件' }),
      }
    },
  })

  resource(api, '/independent/places', 'work_place', {
    of: 'user',
    filters: ['status'],
    // A new place starts active. Editing an existing one keeps its status and archive date unless
    // the body asks for "active"; any other status in the body is ignored.
    check({ default_daily_rate_cents: rate, ...fields }, { body }, before): StoredFields<WorkPlaceFields> {
      const name = text(fields.name, 'place')
      if (!name) refuse('请填写名称')
      return {
        kind: fields.kind === 'factory' ? 'factory' : 'project',
        name,
        address: text(fields.address, 'address'),
        contact: text(fields.contact),
        default_daily_rate_cents:
          rate == null
            ? null
            : amountFen(rate, '默认天工资无效，请填 0~100000 之间的数字', MAX_DAILY_RATE_FEN),
        // An archived place can be restored.
        ...(body.status === 'active' || !before
          ? { status: 'active', archived_at: null }
          : { status: before.status, archived_at: before.archived_at }),
      }
    },
    beforeDelete: () => refuse('归属档案不能删除，请归档'),
  })
  api.post('/independent/places/:id/archive', ({ db, user, id }) => {
    const place = db.first('work_place', { user_id: user.id, id }) ?? refuse('归属档案不存在', 404)
    // Archiving twice returns the place as it is. A new date would extend the period in which it
    // still accepts records.
    if (place.status === 'ended') return place
    return db.change('work_place', place.id, { status: 'ended', archived_at: now() })
  })
}
