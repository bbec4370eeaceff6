/*
 * Turns constant tables into warehouses, materials, products with recipes, and recipe templates.
 * Warehouses have to be created first, then materials, then products, because each stage stores
 * ids from the one before. The returned objects carry the stored row together with planning
 * figures such as stock, daily output and price, for use by later steps. Materials and products
 * are matched by their exact names, so renaming one in a table means changing its references too.
 */
import { rateUnitIdOf } from '../../src/core/format/units'
import type { Row } from '../database'
import type { BomTemplate } from '../routes/factory/products/bomTemplates'
import { NEW_PRODUCT } from '../routes/factory/products/products'
import { NEW_MATERIAL } from '../routes/factory/stock/materials'
import type { Chronicle } from './chronicle'
import type { Tier } from './people'

/** Name, specification, unit, category, piece rate, daily output, sales price, materials for one piece. */
const PRODUCTS: [string, string, string, string, number, number, number, Record<string, number>][] = [
  ['不锈钢合页', '4寸', '个', '合页', 0.32, 620, 3.2, { 不锈钢板: 0.11, 铆钉: 2 }],
  ['不锈钢合页', '5寸', '个', '合页', 0.38, 540, 4.1, { 不锈钢板: 0.16, 铆钉: 2 }],
  ['加厚角码', '30×30', '个', '角码', 0.12, 1500, 0.9, { 冷轧钢板: 0.03 }],
  ['加厚角码', '50×50', '个', '角码', 0.16, 1200, 1.4, { 冷轧钢板: 0.06 }],
  ['磁吸门吸', '免打孔', '个', '门配件', 0.85, 230, 9.5, { 不锈钢板: 0.14, 磁铁: 1, 塑料胶塞: 2 }],
  ['防盗插销', '6寸', '个', '门配件', 0.55, 360, 5.6, { 冷轧钢板: 0.12 }],
  ['三节抽屉滑轨', '40cm', '套', '滑轨', 1.6, 120, 16.8, { 冷轧钢板: 0.62, 铆钉: 8 }],
  ['铝合金拉手', '128孔距', '个', '拉手', 0.42, 460, 4.5, { 铝合金型材: 0.05 }],
  ['五连挂衣钩', '拉丝', '个', '挂件', 0.95, 200, 11.2, { 不锈钢板: 0.24, 塑料胶塞: 4 }],
  ['法兰底座', '25管', '个', '管配件', 0.36, 520, 3.4, { 冷轧钢板: 0.09 }],
  ['自攻螺丝', 'M4×16', '千克', '紧固件', 0.75, 260, 12.5, { 冷轧钢板: 1.02 }],
  ['螺丝配件包', '合页用', '包', '紧固件', 0.09, 1900, 0.8, { 冷轧钢板: 0.02, 自封袋: 1 }],
]
/** The part of a carton that one piece of any product needs. */
const PACKING = { 五层纸箱: 0.005 }

/** Name, specification, unit, category, reference price, minimum stock, initial stock. */
const MATERIALS: [string, string, string, string, number, number, number][] = [
  ['冷轧钢板', '1.2mm', '千克', '钢材', 5.2, 4000, 26000],
  ['不锈钢板', '201 1.0mm', '千克', '钢材', 9.8, 2000, 15000],
  ['铝合金型材', '6063', '千克', '铝材', 21.5, 300, 1450],
  ['铆钉', 'φ4×8', '个', '紧固件', 0.03, 20000, 12600],
  ['磁铁', '圆 18mm', '个', '配件', 0.45, 3000, 9400],
  ['塑料胶塞', '白色', '个', '配件', 0.02, 10000, 42000],
  ['自封袋', '10×15cm', '个', '包材', 0.04, 15000, 8200],
  ['五层纸箱', '40×30×30', '个', '包材', 3.1, 400, 1350],
]

export function seedWarehouses({ add }: Chronicle) {
  const warehouse = (name: string, type: string) =>
    add('warehouse', { name, type, address: '厂区一楼', status: 'active' })
  return {
    raw: warehouse('原材料仓', 'material'),
    goods: warehouse('成品仓', 'product'),
    packing: warehouse('包材仓', 'pack'),
    scrap: warehouse('废料仓', 'waste'),
  }
}
export type Warehouses = ReturnType<typeof seedWarehouses>

/** Materials with the quantity, price and warehouse of their initial stock, which `seedTrade` adds. */
export function seedMaterials({ add }: Chronicle, { raw, packing }: Warehouses) {
  // The group row is added first so that the steel materials can name it as their parent.
  const steel = add('material', { ...NEW_MATERIAL, name: '钢材', category: '钢材', unit: '', is_group: 1 })
  // The stored row is spread last, so its fields would win over `stock`, `price` and `warehouse`
  // if a name were ever shared.
  return MATERIALS.map(([name, spec, unit, category, price, safety_stock, stock]) => ({
    stock,
    price,
    warehouse: category === '包材' ? packing : raw,
    ...add('material', {
      ...NEW_MATERIAL,
      name,
      spec,
      unit,
      category,
      reference_price: price,
      reference_price_cents: Math.round(price * 100),
      safety_stock,
      parent_id: category === '钢材' ? steel.id : null,
    }),
  }))
}
export type SeededMaterial = ReturnType<typeof seedMaterials>[number]

/** Products with their recipes, and their piece rate in each wage tier. */
export function seedProducts(
  history: Chronicle,
  tiers: Tier[],
  materials: SeededMaterial[],
  { goods, scrap }: Warehouses,
) {
  const { add } = history
  // Twelve products share eight categories, and the set adds each category once.
  for (const name of new Set(PRODUCTS.map(([, , , category]) => category))) add('product_category', { name })
  const products = PRODUCTS.map(([name, specification, unit, category, unit_price, daily, price, parts]) => {
    // The full name joins name and specification, as in 不锈钢合页 5寸. The lookups further down use
    // this form.
    const product = add('product', {
      ...NEW_PRODUCT,
      name: `${name} ${specification}`,
      specification,
      unit,
      unit_id: rateUnitIdOf(unit),
      category,
      unit_price,
      wage_mode: category === '滑轨' ? 'pipeline' : 'individual',
      price_mode: unit === '千克' ? 'per_weight' : 'per_piece',
      default_warehouse_id: goods.id,
      defective_settle_pct: 50,
    })
    // Each tier's rate is rounded to a tenth of a fen. A rate of 0.32 with a factor of 1.08 would
    // give 0.3456, stored as 0.346.
    for (const tier of tiers)
      add('tier_price', {
        product_id: product.id,
        process_step_id: null,
        tier_id: tier.id,
        unit_price: Math.round(unit_price * tier.factor * 1000) / 1000,
        rate_unit_id: null,
      })
    // The map from material id to quantity per piece spares later steps from reading the stored
    // recipe. It holds materials alone: the screw pack inside the hinge is missing here and is
    // expressed by `partOf`.
    const recipe = new Map<number, number>()
    // Packing is merged into every recipe. At 0.005 cartons a piece, one carton serves 200 pieces.
    for (const [material, quantity] of Object.entries({ ...parts, ...PACKING })) {
      // A part whose name is not in `MATERIALS` makes this destructuring fail, so a typing error
      // shows up at once.
      const { id, unit: of } = materials.find(({ name: each }) => each === material)!
      recipe.set(id, quantity)
      const item = { product_id: product.id, material_id: id, material_type: 'material', quantity, unit: of }
      add('bom_item', { ...item, warehouse_id: null })
    }
    return { ...product, daily, price, recipe }
  })
  // By-products need the ids of the finished products, so they follow the loop.
  seedByproducts(history, products, scrap)
  const hinge = products.find(({ name }) => name === '不锈钢合页 5寸')!
  return products.map((product) => ({
    ...product,
    /** The product that this one is a part of. */
    partOf: product.name === '螺丝配件包 合页用' ? hinge.id : undefined,
  }))
}

/** By-products, losses, and a product that is part of another. */
function seedByproducts(
  { add, days, at, byNow }: Chronicle,
  products: Row<{ name: string }>[],
  scrap: Warehouses['scrap'],
) {
  // The offcuts are stored as a product of type `waste`, but are left out of the returned
  // products, so output and sales steps do not receive them.
  const offcuts = add('product', {
    ...NEW_PRODUCT,
    name: '钢板边角料',
    unit: '千克',
    unit_id: 1,
    category: '废料',
    product_type: 'waste',
    default_warehouse_id: scrap.id,
  })
  add('product_category', { name: '废料' })
  // The running balance is shared by the calls of `addScrap`.
  let stock = 0
  // Writing a log row also raises `stock`, so the calls must be made in order of time for
  // `quantity_after` to be right.
  const addScrap = (quantity: number, change_type: string, created_at: string, remark = '') =>
    add('inventory_log', {
      warehouse_id: scrap.id,
      warehouse_name: scrap.name,
      material_id: offcuts.id,
      item_id: offcuts.id,
      item_name: offcuts.name,
      item_unit: offcuts.unit,
      change_type,
      quantity,
      quantity_change: quantity,
      quantity_after: (stock += quantity),
      unit_cost: 0,
      cost_before: 0,
      remark,
      ref_id: null,
      operator_name: '马国华',
      created_at,
    })
  addScrap(86.5, 'initial_in', `${days[0]} 08:00:00`)
  // Scrap is weighed on every fourth day and on the last one. After the initial 86.5, place 3 adds
  // 9 and place 7 adds 8, giving 95.5 and 103.5.
  for (const [place, day] of days.entries())
    if (place % 4 === 3 || day === days.at(-1))
      addScrap(6 + (place % 5), 'adjustment_in', at(day, byNow(day, 1080)), '下班过磅')
  // Stored after the loop, so that the stock equals the last `quantity_after` in the log.
  add('inventory', { warehouse_id: scrap.id, material_id: offcuts.id, quantity: stock, unit_cost: 0 })
  const named = (name: string) => products.find((product) => product.name === name)!
  for (const name of ['自攻螺丝 M4×16', '法兰底座 25管', '防盗插销 6寸']) {
    const of_product_id = named(name).id
    const byproduct = {
      of_product_id,
      product_id: offcuts.id,
      unit: '千克',
      warehouse_id: scrap.id,
      payable: 0,
    }
    // For the screws the figures add up: 1.02 kg of steel is 1 kg of product, 0.015 kg of offcuts
    // and 0.005 kg of loss.
    add('bom_output', { ...byproduct, quantity: 0.015 })
    add('bom_loss', { of_product_id, name: '打磨损耗', quantity: 0.005, unit: '千克' })
  }
  // A recipe item of type `product` puts one product inside another, so its `material_id` is a
  // product's id here.
  add('bom_item', {
    product_id: named('不锈钢合页 5寸').id,
    material_id: named('螺丝配件包 合页用').id,
    material_type: 'product',
    quantity: 1,
    unit: '包',
    warehouse_id: null,
  })
}
export type SeededProduct = ReturnType<typeof seedProducts>[number]

/** Recipe templates, each for a whole batch. */
export function seedTemplates(
  { add }: Chronicle,
  materials: SeededMaterial[],
  products: Row<{ name: string; unit: string }>[],
) {
  // The name and unit are copied into the line beside the id. A line without a split ratio gets 0,
  // as in the assembly template below.
  const line = (name: string, output_quantity: number, split_ratio = 0) => {
    const { id, unit } = products.find((product) => product.name === name)!
    return { product_id: id, product_name: name, output_quantity, split_ratio, unit }
  }
  const template = (
    name: string,
    bom_mode: BomTemplate['bom_mode'],
    material: string,
    amount: number,
    items: BomTemplate['items'],
  ) => {
    const { id, unit } = materials.find((each) => each.name === material)!
    add('bom_template', {
      name,
      type: 'standard',
      bom_mode,
      status: 'active',
      description: null,
      material_id: id,
      material_quantity: amount,
      unit,
      items,
    })
  }
  // The batch leaves a margin: 1600 pieces at 0.03 kg and 800 at 0.06 kg take 48 kg each, 96 of
  // the 100 kg. Equal use explains the equal split.
  template('角码开料', 'split', '冷轧钢板', 100, [
    line('加厚角码 30×30', 1600, 50),
    line('加厚角码 50×50', 800, 50),
  ])
  // Here 500 pieces at 0.12 kg take 60 of the 62 kg.
  template('插销整批', 'assembly', '冷轧钢板', 62, [line('防盗插销 6寸', 500)])
}
