import { groupBy } from '../groupBy'

const COUNT_UNITS = '个 件 张 瓶 只 袋 桶 卷 捆 箱 托 车 台 双 副 套 包 盒 根 支 pcs pc ea count'.split(' ')

/** Pieces are whole, everything else is measured to three decimals. */
export function formatQuantity(value: unknown, unit?: unknown): string {
  const quantity = Number(value ?? 0)
  if (!Number.isFinite(quantity)) return '0'
  const isCount = COUNT_UNITS.includes(
    String(unit ?? '')
      .trim()
      .toLowerCase(),
  )
  const rounded = Number(quantity.toFixed(isCount ? 0 : 3))
  return rounded === 0 ? '0' : String(rounded)
}

/** A change of a quantity, with its sign. */
export const formatSignedQuantity = (value: unknown, unit?: unknown) =>
  (Number.isFinite(Number(value)) && Number(value) > 0 ? '+' : '') + formatQuantity(value, unit)

/** A count as people read it: thousands apart, at most three decimals, and 0 for what is none. */
export function countText(value: unknown): string {
  const count = Number.parseFloat(String(value))
  return Number.isFinite(count) ? count.toLocaleString('zh-CN') : '0'
}

/** What was made in all, one figure a unit: "120件 · 35千克". */
export function quantitiesText(made: readonly { quantity?: number; unit?: string }[]): string {
  const units = groupBy(made, ({ unit }) => unit || '件')
  const texts = Array.from(units, ([unit, rows]) => {
    const sum = rows.reduce((total, { quantity }) => total + (Number(quantity) || 0), 0)
    return formatQuantity(sum, unit) + unit
  })
  return texts.join(' · ') || '0件'
}
