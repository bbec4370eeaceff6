/*
 * Lists materials and guards how they are created, edited and deleted. Each save passes through
 * `check`, which first protects the unit of existing stock, then turns the input into a complete
 * material, and finally compares it with the stored ones to prevent duplicates. Deletion is
 * refused while other records refer to the material. The default values and the unit check are
 * exported for use elsewhere.
 */
import type { Api, ApiRequest } from '../../../api'
import type { Kinds } from '../../../database'
import { fenOf, flag, mentions, number, plainText, text, textOrNone, allowedWord } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import { unitsIn } from '../base/measures'
import { auditChanges, optionalNumber, ownRows } from '../base/shared'

/** Default values for materials that the service adds itself, from an industry template or as seed data. */
export const NEW_MATERIAL = {
  code: null,
  spec: '',
  specification: undefined,
  model: null,
  material_grade: null,
  category: '',
  parent_id: null,
  is_group: 0,
  weight_per_unit: null,
  safety_stock: 0,
  min_stock: undefined,
  reference_price: null,
  reference_price_cents: null,
  status: 'active',
} satisfies Partial<Kinds['material']>

/** Refuses a new unit while the item is in stock, because its quantity was counted in the former one. */
export function needSameUnit(
  request: ApiRequest,
  before: { id: number; name?: unknown; unit?: unknown },
  unit: string,
) {
  // `unitsIn` gives the factor between two units, or undefined if they can't be converted. Only a
  // factor of 1 counts as the same unit, so another spelling passes, but 千克 to 吨 doesn't: a stored
  // 500 would suddenly mean 500 tons.
  const isSame = !before.unit || unitsIn(plainText(before.unit), unit)?.eq(1)
  // Stock is looked up only if the unit really changes. Rows with a quantity of 0 don't block the
  // change.
  if (
    !isSame &&
    ownRows(request, 'inventory', { material_id: before.id }).some(({ quantity }) => quantity > 0)
  )
    refuse(`仓库里还有按「${plainText(before.unit)}」计的「${plainText(before.name)}」，请先盘清库存再改单位`)
}

function listMaterials(request: ApiRequest) {
  const { keyword, category, status = 'all', warehouse_id } = request.query
  // A material belongs to a warehouse if it has a stock row there, even one with a quantity of 0.
  const held =
    warehouse_id &&
    new Set(
      ownRows(request, 'inventory', { warehouse_id: Number(warehouse_id) }).map((row) => row.material_id),
    )
  const rows = ownRows(request, 'material')
    .filter((row) => status === 'all' || row.status === status)
    .filter((row) => !category || category === 'all' || row.category === category)
    .filter((row) => !held || held.has(row.id))
    .filter((row) => mentions(keyword, row.name, row.spec, row.code))
  return paged(rows, request.query)
}

/** Fields by which people distinguish materials. Two materials can't have the same values in all of them. */
const DISTINGUISHING_FIELDS = [
  'name',
  'model',
  'spec',
  'material_grade',
  'parent_id',
  'is_group',
  'status',
] as const

function needUnique(request: ApiRequest, material: Kinds['material'], before?: Kinds['material']) {
  // Empty fields may be stored as null, as an empty string or not at all.
  const isLike = (other?: Kinds['material']) =>
    DISTINGUISHING_FIELDS.every((field) => (material[field] || null) === (other?.[field] || null))
  // Inactive materials may be duplicates. An edit that leaves the distinguishing fields alone,
  // such as a new price, also passes without a search. Reactivating changes `status`, so it is
  // checked again.
  if (material.status !== 'active' || isLike(before)) return
  // The material's own stored row can't match, because it already differed from the new values
  // above. Inactive materials don't match either, since `status` is among the compared fields.
  if (ownRows(request, 'material', { name: material.name }).some(isLike))
    refuse(`物料「${material.name}」已存在`)
}

export function addMaterialRoutes(api: Api) {
  api.get('/factory/inventory/materials', listMaterials)
  api.get('/factory/materials', listMaterials)
  resource(api, '/factory/materials', 'material', {
    after: auditChanges('物料'),
    beforeDelete({ id }, request) {
      // A stock row counts as a use even when its quantity is 0, so a material that was once in
      // stock can't be deleted. Recipes and materials placed under this one block it too.
      const uses = [
        ...ownRows(request, 'inventory', { material_id: id }),
        ...ownRows(request, 'bom_item', { material_id: id }),
        ...ownRows(request, 'material', { parent_id: id }),
      ]
      if (uses.length) refuse('已有库存、配方或规格用到它，不能删除，可以停用')
    },
    check(fields, request, before): Kinds['material'] {
      const unit = text(fields.unit)
      // This needs the former record, so it is skipped for new materials.
      if (before) needSameUnit(request, before, unit)
      const price = optionalNumber(fields.reference_price)
      // Empty input gets one fixed form per field here: `spec` and `category` become empty
      // strings, a parent of 0 becomes null, and a missing safety stock becomes 0. Only the name
      // is required.
      const material: Kinds['material'] = {
        name: text(fields.name) || refuse('请输入物料名称'),
        code: textOrNone(fields.code),
        spec: text(fields.spec),
        specification: textOrNone(fields.specification) ?? undefined,
        model: textOrNone(fields.model),
        material_grade: textOrNone(fields.material_grade),
        unit,
        category: text(fields.category),
        parent_id: number(fields.parent_id) || null,
        is_group: flag(fields.is_group) ? 1 : 0,
        weight_per_unit: optionalNumber(fields.weight_per_unit),
        safety_stock: optionalNumber(fields.safety_stock) ?? 0,
        min_stock: optionalNumber(fields.min_stock) ?? undefined,
        reference_price: price,
        reference_price_cents: price && fenOf(price),
        status: allowedWord(fields.status, 'active', 'inactive'),
      }
      // The comparison needs the normalised values, so it comes after the material is built.
      needUnique(request, material, before)
      return material
    },
  })
}
