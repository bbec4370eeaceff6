import { readDecimal, readTyped } from '@/core/format/typedNumber'
import type { BomTemplate, BomTemplateFields } from '@/core/model/products/recipes'
import { faultIn } from '@/ui/forms/faults'

/** Input for an output line. */
export interface BomLine {
  product_id: number | null
  product_name: string
  output_quantity: string
  /**
   * Output per piece of the material, in a recipe that splits a material. Only saved if `output_quantity` is
   * empty, in its place.
   */
  quantity: string
  split_ratio: string
  unit: string
}

export interface BomForm {
  name: string
  type: BomTemplate['type']
  bom_mode: BomTemplate['bom_mode']
  description: string
  material_id: number | null
  material_quantity: string
  unit: string
  items: BomLine[]
}

const text = (value: unknown) => (value == null || value === 0 ? '' : String(value))
const figure = (typed: string) => readDecimal(typed) ?? 0

export const blankLine = (unit = ''): BomLine => ({
  product_id: null,
  product_name: '',
  output_quantity: '',
  quantity: '',
  split_ratio: '',
  unit,
})

/** Initial form values of a template; a new one has no output lines yet. */
export const formOfTemplate = (template?: BomTemplate): BomForm => ({
  name: template?.name ?? '',
  type: template?.type ?? 'standard',
  bom_mode: template?.bom_mode ?? 'assembly',
  description: template?.description ?? '',
  material_id: template?.material_id ?? null,
  material_quantity: text(template?.material_quantity),
  unit: template?.unit || '个',
  items: (template?.items ?? []).map((item) => ({
    product_id: item.product_id ?? item.material_id ?? null,
    product_name: item.product_name ?? item.material_name ?? '',
    output_quantity: text(item.output_quantity ?? item.quantity),
    quantity: text(item.quantity),
    split_ratio: text(item.split_ratio),
    unit: item.unit ?? item.product_unit ?? item.material_unit ?? '',
  })),
})

/** Sum of the shares of all lines, in percent. */
export const sumOfShares = ({ items }: BomForm) =>
  Number(items.reduce((sum, { split_ratio }) => sum + figure(split_ratio), 0).toFixed(4))
/** Whether the shares add up to 100%, give or take 1%. */
export const sharesFit = (form: BomForm) => Math.abs(sumOfShares(form) - 100) <= 1

const outputOf = ({ output_quantity, quantity }: BomLine) => figure(output_quantity) || figure(quantity)
const isCompleteLine = (line: BomLine) => Boolean(line.product_id) && outputOf(line) > 0

/** Error for an invalid number such as "1.2.3", which would count as 0 and silently drop the line. */
const numberError = (typed: string) => Number.isNaN(readTyped(typed)) && `“${typed}”不是有效数字`

/**
 * Errors by field, or one message for the whole form; undefined if it is valid. One complete output line is
 * enough.
 */
export function wrongInTemplate(form: BomForm) {
  const wrong = {
    name: !form.name.trim() && '请填写配方名称',
    material_quantity: numberError(form.material_quantity),
    items: form.items.map(({ output_quantity, quantity, split_ratio }) => ({
      output_quantity: numberError(output_quantity),
      quantity: numberError(quantity),
      split_ratio: numberError(split_ratio),
    })),
  }
  if (faultIn(wrong)) return wrong
  if (form.bom_mode === 'split' && sumOfShares(form) > 0 && !sharesFit(form))
    return `比例之和必须等于100%，当前${sumOfShares(form)}%`
  if (form.items.some(isCompleteLine)) return undefined
  if (!form.items.length) return '请至少添加一项产出明细并填写产品与数量'
  return {
    items: form.items.map((line) => ({
      product_id: !line.product_id && '请点击产出明细中的产品名称选择具体产品',
      output_quantity: !outputOf(line) && '请至少添加一项产出明细并填写产品与数量',
    })),
  }
}

/** Request for saving a template. Incomplete lines are left out. */
export const bodyOfTemplate = (form: BomForm): BomTemplateFields => ({
  name: form.name.trim(),
  type: form.type,
  bom_mode: form.bom_mode,
  description: form.description || null,
  material_id: form.material_id,
  material_quantity: figure(form.material_quantity),
  unit: form.unit || '个',
  items: form.items.filter(isCompleteLine).map((line) => ({
    product_id: line.product_id,
    product_name: line.product_name,
    output_quantity: outputOf(line),
    split_ratio: figure(line.split_ratio),
    unit: line.unit || null,
  })),
})
