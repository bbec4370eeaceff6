import type { PriceMode } from '../model/products/products'

/** The units that are offered for prices by piece. */
export const countUnits = ['个', '件', '张', '只', '套', '双', '盒', '包', '袋', '桶', '卷', '捆']

/** The units of weight and volume that are offered for prices by weight, by their Chinese names or "kg". */
export const weightUnits = ['kg', '吨', '克', '斤', '两', '钱', '磅', '盎司', '升', '毫升', '立方米', '加仑']

/** The label of each of the `weightUnits`. */
export const weightUnitLabels: ReadonlyMap<string, string> = new Map(
  weightUnits.map((unit) => [unit, unit === 'kg' ? '公斤(kg)' : unit]),
)

/** The option for typing a unit that isn't in the list. */
const CUSTOM = '其他 / 自定义'

/** A unit to which a price can refer. */
export interface RateUnit {
  /** Empty for the product's own unit. */
  code: string
  label: string
}

/** All units to which a price can refer, besides the product's own. */
export const rateUnits: readonly RateUnit[] = [
  { code: 'kg', label: '千克' },
  { code: 'ton', label: '吨' },
  { code: 'jin', label: '斤' },
  { code: 'liang', label: '两' },
  { code: 'qian', label: '钱' },
  { code: 'g', label: '克' },
  { code: 'L', label: '升' },
  { code: 'mL', label: '毫升' },
  { code: 'cubic_meter', label: '立方米' },
  { code: 'gallon', label: '加仑' },
  { code: 'oz', label: '盎司' },
  { code: 'lb', label: '磅' },
  { code: 'count', label: '个 / 件' },
]

/** All names of each unit, by the id in stored prices. An id must never change its meaning. */
const NAMES_BY_ID: Readonly<Record<number, string>> = {
  1: 'kg 公斤 千克',
  2: 'ton 吨 t 公吨',
  3: 'jin 斤 市斤',
  4: 'g 克 公克',
  5: 'L 升 公升',
  6: 'mL 毫升 公撮',
  7: 'fl_oz 液量盎司',
  8: 'count 个 件 张',
  9: 'bottle 瓶',
  10: 'liang 两',
  11: 'qian 钱',
  12: 'lb 磅 lbs',
  13: 'oz 盎司 安士',
  14: 'cubic_meter 立方米 方 m3',
  15: 'cubic_cm 立方厘米 cc',
  16: 'gallon 加仑 gal',
  17: 'zhi 只',
  18: 'bag 袋',
  19: 'tong 桶',
  20: 'roll 卷',
  21: 'bundle 捆',
  22: 'm 米 公尺',
  23: 'cm 厘米 公分',
  24: 'mm 毫米',
  25: 'km 公里 千米',
  26: 'inch 英寸',
  27: 'chi 尺',
  28: 'zhang 丈',
}

/** The id of each unit by all of its names. */
export const rateUnitAliases: ReadonlyMap<string, number> = new Map(
  Object.entries(NAMES_BY_ID).flatMap(([id, names]) =>
    names.split(' ').map((name): [string, number] => [name, Number(id)]),
  ),
)

/** The id for a unit's name or code, in its usual upper or lower case; null for a custom unit. */
export const rateUnitIdOf = (unit = '') => rateUnitAliases.get(unit.trim()) ?? null

/** The code of a unit in `rateUnits` by its id; empty if there is none. */
export const rateUnitCodeFromId = (id: unknown = '') =>
  rateUnits.find(({ code }) => rateUnitIdOf(code) === Number(id))?.code ?? ''

/** Options for the unit to which a price refers: the product's own unit, then all `rateUnits`. */
export function rateUnitOptionsFor(productUnit = ''): RateUnit[] {
  const unit = productUnit.trim()
  return [{ code: '', label: unit ? `按产品单位（${unit}）` : '按产品单位' }, ...rateUnits]
}

/** Whether a unit measures weight or volume, including other spellings. */
export function isWeightUnit(unit = ''): boolean {
  const typed = unit.trim()
  return (
    weightUnits.includes(typed) || ['kg', '公斤', '千克', 't', 'g', 'ml', 'l'].includes(typed.toLowerCase())
  )
}

/** The unit for a weight: the given one if it measures weight or volume, otherwise kg. */
export const weighedIn = (unit?: string | null) => (unit && isWeightUnit(unit) ? unit.trim() : 'kg')

/** Whether a text may be used as a product's unit: any short text, except the option for typing one. */
export function isValidCustomUnit(unit = ''): boolean {
  const typed = unit.trim()
  // oxlint-disable-next-line no-control-regex
  const readable = !/[\u0000-\u001f\u007f]/.test(typed)
  return typed !== '' && typed.length <= 20 && readable && typed !== '自定义' && !typed.startsWith('其他')
}

/** Whether the user has chosen to type a unit that isn't in the list. */
export const isCustomUnitOption = (option = '') => option === CUSTOM

export const defaultUnitForPriceMode = (mode?: PriceMode) => (mode === 'per_weight' ? 'kg' : '个')

/** The unit as users see it: for prices by weight, kg is shown as "公斤(kg)". Empty without a unit. */
export function displayUnit(unit = '', mode?: PriceMode): string {
  const shown = unit.trim()
  return mode === 'per_weight' ? (weightUnitLabels.get(shown) ?? shown) : shown
}

/** Options for choosing a unit of weight or volume. The last one is for typing another unit. */
export const weightUnitOptions = () => [
  ...weightUnits.map((name) => ({ name, subname: weightUnitLabels.get(name) })),
  { name: CUSTOM, subname: '如：平方、托盘（写入产品后工人不能改）' },
]

/** Options for choosing a unit for pieces. The last one is for typing another unit. */
export const countUnitOptions = () => [
  ...countUnits.map((name) => ({ name })),
  { name: CUSTOM, subname: '自己填单位名，写入产品后工人不能改' },
]
