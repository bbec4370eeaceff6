import { watch } from 'vue'
import { formatQuantity } from '@/core/format/quantity'
import { yuanText, formatPrice } from '@/core/format/money'
import { readDecimal } from '@/core/format/typedNumber'
import { unitsPerUnit } from '@/core/format/measures'
import { confirmed } from '@/ui/forms/ask'
import { type DealFields, dealTotal } from './deal'

type Priced = Pick<DealFields, 'quantity' | 'unit' | 'unit_price'>

/** The usual price for one unit. */
interface UsualPrice {
  price: number
  unit: string
}

/**
 * Fills in the usual unit price in the form of a purchase or a sale, and converts it when the unit changes. A
 * price that the user enters stays; if the unit was changed afterwards, `confirm` asks whether it is right.
 */
export function dealPrice() {
  let usual: UsualPrice | undefined
  let suggested = ''
  let typedUnit = ''

  /**
   * The usual price converted to this unit, such as from kilograms to tons; empty if the units can't be
   * converted.
   */
  function priceOf(unit: string) {
    const factor = usual && unitsPerUnit(unit, usual.unit)
    return factor ? String(Number((usual!.price * factor).toPrecision(12))) : ''
  }
  function suggest(fields: Priced) {
    const isTyped = fields.unit_price && fields.unit_price !== suggested
    if (!isTyped) fields.unit_price = suggested = priceOf(fields.unit)
  }

  return {
    /** Suggests the usual price of a newly chosen product, or clears the suggestion. */
    offer(fields: Priced, price?: UsualPrice) {
      usual = price
      suggest(fields)
      typedUnit = fields.unit
    },
    /** Removes the usual price and the suggestion, for a new form. */
    forget() {
      usual = undefined
      suggested = typedUnit = ''
    },
    /** Follows changes of unit and price; call it once for each form. */
    follow(fields: () => Priced | undefined) {
      watch(
        () => fields()?.unit,
        () => fields() && suggest(fields()!),
      )
      watch(
        () => fields()?.unit_price,
        (price) => {
          if (price && price !== suggested) typedUnit = fields()!.unit
        },
      )
    },
    /**
     * Asks for confirmation if the price was entered for another unit; returns false if the user wants to
     * correct it.
     */
    async confirm(fields: Priced): Promise<boolean> {
      const { unit, unit_price } = fields
      const factor = unitsPerUnit(unit, typedUnit)
      if (unit_price === suggested || !factor || factor === 1) return true
      const isMeant = await confirmed({
        title: '核对单价',
        message: `单价是按「${typedUnit}」填的，单位现在是「${unit}」。\n${formatQuantity(readDecimal(fields.quantity))}${unit}共 ${yuanText(dealTotal(fields))}，对吗？`,
        confirm: `对，每${unit} ${formatPrice(readDecimal(unit_price))}元`,
        cancel: '改单价',
      })
      if (isMeant) typedUnit = unit
      return isMeant
    },
  }
}
