import { watch } from 'vue'
import { formatQuantity } from '@/core/format/quantity'
import { yuanText, formatPrice } from '@/core/format/money'
import { readDecimal } from '@/core/format/typedNumber'
import { unitsPerUnit } from '@/core/format/measures'
import { confirmed } from '@/ui/forms/ask'
import { type DealFields, dealTotal } from './deal'

type Priced = Pick<DealFields, 'quantity' | 'unit' | 'unit_price'>

/** What something usually costs, for one of a unit. */
interface UsualPrice {
  price: number
  unit: string
}

/**
 * The price of a purchase or a sale. The usual one comes by itself and follows the unit, until a person types another: that
 * one stays, and is asked about where it was typed for another unit of the same kind.
 */
export function dealPrice() {
  let usual: UsualPrice | undefined
  let suggested = ''
  let typedFor = ''

  /** A price for a box says nothing about a piece; that of a kilogram tells the ton's. */
  function priceOf(unit: string) {
    const each = usual && unitsPerUnit(unit, usual.unit)
    return each ? String(Number((usual!.price * each).toPrecision(12))) : ''
  }
  function suggest(fields: Priced) {
    const isTyped = fields.unit_price && fields.unit_price !== suggested
    if (!isTyped) fields.unit_price = suggested = priceOf(fields.unit)
  }

  return {
    /** Something else is bought or sold, and comes with its unit. */
    offer(fields: Priced, price?: UsualPrice) {
      usual = price
      suggest(fields)
      typedFor = fields.unit
    },
    forget() {
      usual = undefined
      suggested = typedFor = ''
    },
    /** To be called once for a form. */
    follow(fields: () => Priced | undefined) {
      watch(
        () => fields()?.unit,
        () => fields() && suggest(fields()!),
      )
      watch(
        () => fields()?.unit_price,
        (price) => {
          if (price && price !== suggested) typedFor = fields()!.unit
        },
      )
    },
    async confirm(fields: Priced): Promise<boolean> {
      const { unit, unit_price } = fields
      const each = unitsPerUnit(unit, typedFor)
      if (unit_price === suggested || !each || each === 1) return true
      const isMeant = await confirmed({
        title: '核对单价',
        message: `单价是按「${typedFor}」填的，单位现在是「${unit}」。\n${formatQuantity(readDecimal(fields.quantity))}${unit}共 ${yuanText(dealTotal(fields))}，对吗？`,
        confirm: `对，每${unit} ${formatPrice(readDecimal(unit_price))}元`,
        cancel: '改单价',
      })
      if (isMeant) typedFor = unit
      return isMeant
    },
  }
}
