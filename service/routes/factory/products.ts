/*
 * Serves a factory's products, their categories, their recipes and what the wage tiers earn by
 * them. Products saved singly and those created by the wizard pass the same check and come back
 * through the same view, which adds recipe and price figures. Tier prices are rows of their own
 * beside the product's basic price, and a price of 0 there counts as none. Products refer to their
 * category by name, so renaming a category has to reach them too. Deleting a product only
 * deactivates it.
 */
import type { Api, Ask } from '../../api'
import type { Fields, Row } from '../../database'
import { listOf, number, pick, text } from '../../fields'
import { checkSnapshot, refuse } from '../../refusal'
import { paged, resource, withoutOwnFields } from '../../resource'
import type { Product, TierPrice } from './prices'
import { audit, figures, groupBy, idsOf, notNegative, own, ownRows, positive } from './shared'
import { itemOf } from './stock'
import { later } from '../later'

export const NEW_PRODUCT = {
  category: '',
  specification: '',
  unit: '个',
  unit_id: null,
  unit_price: 0,
  product_type: 'finished',
  price_mode: 'per_piece',
  wage_mode: 'individual',
  default_warehouse_id: null,
  default_weight_per_unit: null,
  defective_settle_pct: 0,
  scrap_settle_pct: 0,
  status: 'active',
}

/** Products with what lists tell about prices and recipe; the tiers' prices only for who may read them. */
export function productView(ask: Ask) {
  // Everything up to the returned function is read once, and each product is then only looked up
  // in these groups.
  const tiers = ownRows(ask, 'tier').length
  const prices = groupBy(
    ownRows<TierPrice>(ask, 'tier_price').filter(({ unit_price }) => unit_price > 0),
    ({ product_id }) => product_id,
  )
  const recipe = groupBy(ownRows<{ product_id: number }>(ask, 'bom_item'), ({ product_id }) => product_id)
  const seesPrices = ask.may('price.read')
  return (product: Row<Product>) => {
    const shown = { ...product, bom_item_count: recipe.get(product.id)?.length ?? 0 }
    if (!seesPrices) return shown
    const ofTiers = (prices.get(product.id) ?? []).map(({ unit_price }) => unit_price)
    // Stored prices of 3, 5 and 0 give two priced tiers, with 3 as lowest and 5 as highest,
    // because the 0 was filtered out above. Without prices the limits are null; Math.min of
    // nothing would be Infinity.
    return {
      ...shown,
      total_tiers: tiers,
      priced_tiers: ofTiers.length,
      tier_price_min: ofTiers.length ? Math.min(...ofTiers) : null,
      tier_price_max: ofTiers.length ? Math.max(...ofTiers) : null,
      tier_rate_unit_name: ofTiers.length ? product.unit : null,
    }
  }
}

const percent = (value: unknown) => {
  // A blank share is stored as 0, so sharePaid pays nothing for defective output instead of using
  // its fallback of 50.
  const share = value == null || value === '' ? 0 : number(value)
  // Keeps two decimals: 33.333 becomes 33.33. NaN fails both comparisons and is refused too.
  return share >= 0 && share <= 100 ? Math.round(share * 100) / 100 : refuse('结算比例须在 0 到 100 之间')
}

function checkProduct(fields: Fields, ask: Ask, before?: Row) {
  const name = text(fields.name, 60)
  // Only active products count, so the name of a deactivated one can be used again. On an edit,
  // before is the stored row, which must not be taken for its own twin.
  const twin = ownRows<Product>(ask, 'product', { name, status: 'active' }).find(
    ({ id }) => id !== before?.id,
  )
  if (twin && twin.specification === text(fields.specification)) refuse('已存在同名产品')
  // The raw fields come first, so that the checked values below replace them. An unknown price
  // mode becomes per_piece, and an unknown status active.
  return {
    ...fields,
    name,
    specification: text(fields.specification),
    unit: text(fields.unit, 20) || refuse('请填写单位'),
    unit_price: notNegative(fields.unit_price, '请填写有效单价'),
    price_mode: fields.price_mode === 'per_weight' ? 'per_weight' : 'per_piece',
    ...figures(fields, 'default_weight_per_unit'),
    defective_settle_pct: percent(fields.defective_settle_pct),
    scrap_settle_pct: percent(fields.scrap_settle_pct),
    status: fields.status === 'inactive' ? 'inactive' : 'active',
  }
}

/** Keeps what tiers earn by a product; a price of 0 takes the tier's own price away. */
export function setTierPrice(ask: Ask, productId: number, price: Fields, step: unknown = null) {
  const { db, factoryId } = ask
  const tier_id = own(ask, 'tier', price.tier_id, '工资档位不存在').id
  const unit_price = notNegative(price.unit_price, '请填写有效单价')
  // A missing, zero or non-numeric unit becomes null; pricesFor then uses the product's own unit.
  const rate_unit_id = Number(price.rate_unit_id) || null
  // Null stands for a price of the whole product, the only kind pricesFor reads.
  const process_step_id = Number(step) || null
  // Product, tier and step together identify a price, so a repeated save changes the row instead
  // of adding another.
  const kept = ownRows<TierPrice>(ask, 'tier_price', { product_id: productId, tier_id, process_step_id })[0]
  // Lists show a product with the span of its prices, so it has changed too.
  db.change<Product>('product', productId, {})
  if (kept) return db.change<TierPrice>('tier_price', kept.id, { unit_price, rate_unit_id })
  const fields = { factory_id: factoryId, product_id: productId, tier_id, process_step_id }
  return db.insert('tier_price', { ...fields, unit_price, rate_unit_id })
}

/** Product, recipe and prices in one go: all of it is stored, or nothing. */
function createWithRecipe(ask: Ask) {
  ask.demand('product.manage')
  const { body, db, factoryId } = ask
  const { bom_items, output_items, loss_items, pricing, processes: _, ...fields } = withoutOwnFields(body)
  // The product goes in first because all further rows need its id. Refusals can still come after
  // this insert, so the rule of all or nothing rests on the request's writes being kept or dropped
  // as a whole.
  const product = db.insert<Product>('product', {
    ...(checkProduct({ ...NEW_PRODUCT, ...fields }, ask) as Fields as Product),
    factory_id: factoryId,
  })
  for (const item of listOf(bom_items))
    db.insert('bom_item', {
      factory_id: factoryId,
      product_id: product.id,
      material_id: itemOf(ask, item.material_id).id,
      material_type: item.material_type === 'product' ? 'product' : 'material',
      quantity: positive(item.quantity, '请填写用料数量'),
      unit: text(item.unit),
      warehouse_id: Number(item.warehouse_id) || null,
    })
  const others = { output: listOf(output_items), loss: listOf(loss_items) }
  for (const [kind, items] of Object.entries(others))
    for (const item of items)
      db.insert(`bom_${kind}`, {
        ...withoutOwnFields(item),
        factory_id: factoryId,
        of_product_id: product.id,
      })
  for (const price of listOf(pricing)) setTierPrice(ask, product.id, price)
  // The view is made last so that its counts include the recipe lines and prices just stored.
  return productView(ask)(product)
}

export function answerProducts(api: Api) {
  const read = ['product.read']
  const write = ['product.manage']

  api.get('/factory/products/:id/bom-materials', (ask) => {
    ask.demand('bom.read', ...write)
    const list = ownRows(ask, 'bom_item', { product_id: own(ask, 'product', ask.id).id }).map((row) => {
      const item = itemOf(ask, row.material_id)
      return {
        ...row,
        material_name: item.name,
        name: item.name,
        unit_price: Number(item.reference_price) || 0,
      }
    })
    return { list, total: list.length }
  })
  api.get('/factory/products/:id/tier-prices', (ask) => {
    ask.demand('price.read')
    // Without tier_ids the list stays empty, which means every tier.
    const wanted = idsOf((ask.query.tier_ids ?? '').split(',').filter(Boolean))
    const rows = ownRows<TierPrice>(ask, 'tier_price', { product_id: own(ask, 'product', ask.id).id }).filter(
      ({ tier_id }) => !wanted.length || wanted.includes(tier_id),
    )
    // A price of product 12 for tier 3 without a step gets the key 12_3_0. Prices of 0 are
    // included here.
    const keyed = <T>(value: (row: TierPrice) => T) =>
      Object.fromEntries(
        rows.map((row) => [`${row.product_id}_${row.tier_id}_${row.process_step_id ?? 0}`, value(row)]),
      )
    return { prices: keyed((row) => row.unit_price), rate_units: keyed((row) => row.rate_unit_id) }
  })
  api.get('/factory/products/:id/dependency', later('配方依赖图'))
  api.post('/factory/products/batch-get', (ask) => {
    ask.demand(...read)
    // Ids without a product are left out silently, and the answer follows the order of the stored
    // rows, not that of the ids.
    const ids = idsOf(ask.body.ids)
    const list = ownRows<Product>(ask, 'product')
      .filter(({ id }) => ids.includes(id))
      .map(productView(ask))
    return { list, total: list.length }
  })
  api.get('/factory/products', (ask) => {
    const { status = 'all', keyword = '', category = 'all', product_type = 'all' } = ask.query
    const rows = ownRows<Product>(ask, 'product')
      .filter((row) => status === 'all' || row.status === status)
      .filter((row) => category === 'all' || !category || row.category === category)
      .filter((row) => product_type === 'all' || row.product_type === product_type)
      .filter((row) => `${row.name} ${row.specification}`.includes(keyword.trim()))
    const { list, total } = paged(rows, ask.query)
    // Only the rows of the page go through the view; the same array is sent under both names.
    const shown = list.map(productView(ask))
    return { list: shown, products: shown, total }
  })
  api.delete('/factory/products/:id', (ask) => {
    ask.demand('product.delete', ...write)
    const product = own<Product>(ask, 'product', ask.id, '产品不存在')
    // Devices send the whole row; a new price or recipe is no reason to keep the product.
    checkSnapshot(product, pick(Object(ask.body.expected_snapshot) as Fields, 'name', 'status'))
    audit(ask, '产品', `停用产品${product.name}`)
    // The row stays, so a list with status all still shows the product, while its name becomes
    // free for a new one.
    return ask.db.change<Product>('product', product.id, { status: 'inactive' })
  })
  resource(api, '/factory/products', 'product', {
    read,
    write,
    defaults: NEW_PRODUCT,
    required: { name: '请输入产品名称' },
    check: checkProduct,
    view: productView,
  })

  api.put('/factory/product-categories/:id', (ask) => {
    ask.demand(...write)
    const category = own<{ name: string }>(ask, 'product_category', ask.id)
    const name = text(ask.body.name, 30) || refuse('请输入分类名称')
    // Products store the category's name, not its id. They are found by the old name, deactivated
    // ones included, and take over the new one; otherwise they would drop out of the renamed
    // category.
    for (const product of ownRows<Product>(ask, 'product', { category: category.name }))
      ask.db.change<Product>('product', product.id, { category: name })
    return ask.db.change('product_category', category.id, { name })
  })
  resource(api, '/factory/product-categories', 'product_category', {
    read,
    write,
    required: { name: '请输入分类名称' },
  })

  api.get('/product-prices', (ask) => {
    ask.demand('price.read')
    const list = ownRows<Product>(ask, 'product', { status: 'active' }).map(
      ({ id, name, unit, unit_price }) => ({
        product_id: id,
        product_name: name,
        unit,
        unit_price,
      }),
    )
    return { list, total: list.length }
  })
  api.post('/product-prices/batch', (ask) => {
    ask.demand('price.manage')
    // The items field is read only if prices is missing or null; an empty prices list is refused.
    const prices = listOf(ask.body.prices ?? ask.body.items)
    if (!prices.length) refuse('没有要保存的单价')
    for (const { product_id, unit_price } of prices) {
      const price = notNegative(unit_price, '请填写有效单价')
      // Changes the basic price only; where a person's tier has a price of its own, pricesFor
      // still prefers that one.
      ask.db.change<Product>('product', own(ask, 'product', product_id).id, { unit_price: price })
    }
    // Counts entries, so a product listed twice counts twice.
    return { updated: prices.length }
  })

  api.post('/factory/product-wizard', createWithRecipe)
  api.post('/factory/product-wizard/recipe-check', later('配方守恒检查'))
  api.post('/factory/recipe-estimate', later('投料预估'))
  api.post('/factory/recipe-reverse', later('投料反推'))
  api.get('/factory/recipe-consumption/plan', later('配方用量修正'))
  api.post('/factory/recipe-consumption/apply', later('配方用量修正'))
}
