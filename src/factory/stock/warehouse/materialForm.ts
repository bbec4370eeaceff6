import { readTyped } from '@/core/format/typedNumber'
import { referencePriceOf } from '@/core/model/stock/referencePrice'
import type { Material, MaterialFields } from '@/core/model/stock/stock'

/** A group only classifies specifications; stock is recorded for a specification. */
type MaterialMode = 'group' | 'spec'

/** Input for a material. */
interface MaterialForm {
  mode: MaterialMode
  name: string
  category: string
  specification: string
  unit: string
  min_stock: string
  model: string
  material_grade: string
  weight_per_unit: string
  reference_price: string
  parent_id: number | null
}

const typed = (value: unknown) => String(value ?? '')

/** Initial form values, for a new material or an existing one. */
export const materialForm = (material?: Partial<Material>): MaterialForm => ({
  mode: Number(material?.is_group) ? 'group' : 'spec',
  name: typed(material?.name),
  category: typed(material?.category),
  specification: typed(material?.spec || material?.specification),
  unit: typed(material?.unit),
  min_stock: typed(material?.safety_stock || ''),
  model: typed(material?.model),
  material_grade: typed(material?.material_grade),
  weight_per_unit: typed(material?.weight_per_unit),
  reference_price: typed(referencePriceOf(material ?? {})),
  parent_id: material?.parent_id ?? null,
})

/** Errors by field. A group only needs a name; the unit is only required for a new specification. */
export function wrongInMaterial(form: MaterialForm, isEdit: boolean) {
  const name = !form.name.trim() && '请填写名称'
  if (form.mode === 'group') return { name }
  const wrongNumber = (text: string) => Number.isNaN(readTyped(text)) && '请填写有效数字'
  return {
    name,
    unit: !isEdit && !form.unit.trim() && '请填写单位',
    weight_per_unit: wrongNumber(form.weight_per_unit),
    reference_price: wrongNumber(form.reference_price),
    min_stock: wrongNumber(form.min_stock),
  }
}

const number = (text: string) => (text.trim() ? readTyped(text) : null)

/** Optional fields; null if empty. */
const optional = (form: MaterialForm): Partial<MaterialFields> => ({
  model: form.model.trim() || null,
  material_grade: form.material_grade.trim() || null,
  weight_per_unit: number(form.weight_per_unit),
  reference_price: number(form.reference_price),
  parent_id: form.parent_id,
})

/** Request for saving the form. Empty optional fields are null, which clears them. */
export const materialBody = (form: MaterialForm): MaterialFields => ({
  name: form.name.trim(),
  category: form.category.trim(),
  spec: form.specification.trim(),
  unit: form.unit.trim(),
  safety_stock: readTyped(form.min_stock),
  is_group: form.mode === 'group' || undefined,
  ...(form.mode === 'spec' && optional(form)),
})
/** Leaves out the fields that are null, for a new material. */
export const newMaterialBody = (body: MaterialFields) =>
  Object.fromEntries(Object.entries(body).filter(([, value]) => value !== null)) as unknown as MaterialFields
