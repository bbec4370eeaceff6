/*
 * Serves products with their categories, recipes and prices, and guards changes to the price that
 * applies where no tier price exists. Writes to a product pass through checkProduct, whether they
 * come from the generic endpoints or from the wizard, while batch price changes run the price
 * checks on their own. Responses are extended by productView, which reads recipes and tier prices
 * when it is called and must therefore be created after they are written. After a price may have
 * changed, payUnpriced runs for that product, so the new price has to be stored first.
 */
import type { FactoryProduct, ProductCategory } from '../../../../src/core/model/products/products'
import type { RecipeLine } from '../../../../src/core/model/products/recipes'
import { formatPrice } from '../../../../src/core/format/money'
import { rateUnitIdOf } from '../../../../src/core/format/units'
import type { Api, ApiRequest } from '../../../api'
import type { Fields, StoredForm, Kinds, Row, AllFields } from '../../../database'
import { listOf, mentions, number, pick, text, allowedWord } from '../../../fields'
import { checkSnapshot, refuse } from '../../../refusal'
import { paged, resource, withoutProtectedFields } from '../../../resource'
import { needSuperior } from '../base/managedPeople'
import { PIECE } from '../base/measures'
import { payUnpriced } from '../pay/reprice'
import {
  canPay,
  needSuperiorForOwnPrice,
  ratesPerUnit,
  mayEarnByPiece,
  type TierPrice,
  unitLabel,
} from '../pay/prices'
import type { Product } from '../base/products'
import { keepRecipe } from './recipes'
import { audit, auditChanges, groupBy, idsOf, notNegative, ownRow, ownRows } from '../base/shared'
import { needSameUnit } from '../stock/materials'
import { itemOf } from '../stock/stock'
import { needUsablePrice } from '../pay/tierPrices'

/**
 * Extends the database's own interface, so that calls with the name 'product_category' are typed.
 */
declare module '../../../database' {
  interface Kinds {
    product_category: StoredForm<Omit<ProductCategory, 'id'>>
  }
}

/** Default values of a new product. */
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
} satisfies Partial<Product>

/**
 * Returns a function that adds to a product the number of its recipe lines and of its tier prices. Users who
 * may read prices also get the range of the tier prices.
 */
export function productView(request: ApiRequest) {
  // Everything is loaded and grouped once, before the inner function runs, so a list of products
  // doesn't repeat these reads for each row. Tiers that aren't active count neither in the total
  // nor among the priced ones.
  const tiers = new Set(ownRows(request, 'tier', { status: 'active' }).map(({ id }) => id))
  // Prices for a single process step and prices of zero don't make a tier priced.
  const prices = groupBy(
    ownRows(request, 'tier_price', { process_step_id: null }).filter(
      ({ unit_price, tier_id }) => unit_price > 0 && tiers.has(tier_id),
    ),
    ({ product_id }) => product_id,
  )
  const recipe = groupBy(ownRows(request, 'bom_item'), ({ product_id }) => product_id)
  const seesPrices = request.may('price.read')
  return (product: Row<Product>): AllFields<Omit<FactoryProduct, 'product_name'>> => {
    const ofTiers = (prices.get(product.id) ?? []).filter((price) => canPay(product, price))
    // Stays undefined for users who may not read prices. Null inside the range means that there
    // are no tier prices.
    const span = seesPrices ? priceSpan(product, ofTiers) : undefined
    return {
      ...product,
      bom_item_count: recipe.get(product.id)?.length ?? 0,
      total_tiers: tiers.size,
      priced_tiers: ofTiers.length,
      tier_price_min: span?.min,
      tier_price_max: span?.max,
      tier_rate_unit_name: span?.unit,
    }
  }
}

/** Lowest and highest price, in their common unit if they have one, otherwise in the product's own. */
function priceSpan(product: Product, prices: TierPrice[]) {
  // Must come first, because the minimum and maximum of an empty list are infinite.
  if (!prices.length) return { min: null, max: null, unit: null }
  // The set removes duplicates, so `others` is empty exactly when all prices share one unit.
  const [unit = null, ...others] = new Set(prices.map(({ rate_unit_id }) => rate_unit_id))
  // Prices with a common unit are shown as entered. Mixed ones are converted to the product's unit
  // to be comparable: with a factor of 0.5, a price of 8 counts as 4.
  const figures = prices.map(({ unit_price, rate_unit_id }) =>
    others.length ? (ratesPerUnit(product, rate_unit_id)?.times(unit_price).toNumber() ?? 0) : unit_price,
  )
  // The label must match the figures, so mixed units take the product's unit, as do prices per
  // piece or without a unit.
  return {
    min: Math.min(...figures),
    max: Math.max(...figures),
    unit: unitLabel(others.length || !unit || unit === PIECE ? product.unit : unit),
  }
}

const percent = (value: unknown) => {
  // An empty field means 0%. Both limits are allowed, and NaN fails both comparisons and is
  // refused.
  const share = value == null || value === '' ? 0 : number(value)
  return share >= 0 && share <= 100 ? share : refuse('结算比例须在 0 到 100 之间')
}

/**
 * A price changes its meaning with any of these fields, even if the number stays the same: 5 per
 * piece isn't 5 by weight.
 */
const PRICE_FIELDS = ['unit', 'unit_price', 'price_mode', 'default_weight_per_unit'] as const

/**
 * Validates a new or changed product and returns the fields to store. `fields` must be complete: missing ones
 * aren't taken from `before`.
 */
export function checkProduct(fields: Fields, request: ApiRequest, before?: Row<Product>): Product {
  const name = text(fields.name, 'title') || refuse('请输入产品名称')
  const status = allowedWord(fields.status, 'active', 'inactive')
  // Workers select products by name only.
  const isNew = name !== before?.name || before.status !== 'active'
  // Only active products block a name. An unchanged active product isn't compared, as it would
  // find itself, but reactivating one is checked like a new name.
  if (status === 'active' && isNew && ownRows(request, 'product', { name, status }).length)
    refuse(`产品「${name}」已存在`)
  const warehouse = fields.default_warehouse_id
  const unit = text(fields.unit, 'word') || refuse('请填写单位')
  if (before) needSameUnit(request, before, unit)
  // Starts from the defaults and replaces them with the validated fields. A weight of 0 is stored
  // as null, the same as no weight, and unit_id is derived from the unit instead of being taken
  // from the request.
  const product = {
    ...NEW_PRODUCT,
    name,
    status,
    category: text(fields.category),
    specification: text(fields.specification),
    unit,
    unit_id: rateUnitIdOf(unit),
    unit_price: notNegative(fields.unit_price, '请填写有效单价'),
    product_type: text(fields.product_type) || 'finished',
    price_mode: allowedWord(fields.price_mode, 'per_piece', 'per_weight'),
    wage_mode: allowedWord(fields.wage_mode, 'individual', 'pipeline'),
    default_warehouse_id: warehouse ? ownRow(request, 'warehouse', warehouse, '仓库不存在').id : null,
    default_weight_per_unit: notNegative(fields.default_weight_per_unit, '请填写有效重量') || null,
    defective_settle_pct: percent(fields.defective_settle_pct),
    scrap_settle_pct: percent(fields.scrap_settle_pct),
  }
  // Existing errors in the price don't block changes to other fields.
  const isPriceChanged = PRICE_FIELDS.some((field) => before?.[field] !== product[field])
  // For a new product all fields differ from undefined, so its price is always checked.
  if (isPriceChanged) needUsablePrice(product, product)
  // A new product has no tier prices yet, so this price would pay everyone.
  const priced = before ?? (product.unit_price ? { ...product, id: 0, created_at: '' } : undefined)
  // An existing product is passed as it was before the change. A new one has no id yet and gets 0
  // in its place; with a price of zero it skips this check.
  if (isPriceChanged && priced) needSuperiorForOwnPrice(request, priced)
  // Tiers have their own prices, but not their own percentage for defective output.
  if (
    before &&
    before.defective_settle_pct !== product.defective_settle_pct &&
    mayEarnByPiece(request, request.user)
  )
    needSuperior(request, request.user.id, '次品工价')
  return product
}

/** Adds a product's category to the list of categories if it is missing. */
export function keepCategory(request: ApiRequest, { category }: Pick<Product, 'category'>) {
  // An empty category is valid for a product, but isn't added to the list.
  if (category && !ownRows(request, 'product_category', { name: category }).length)
    request.db.insert('product_category', { factory_id: request.factoryId, name: category })
}

/** Creates a product with its recipe and prices in one transaction. */
function createWithRecipe(request: ApiRequest) {
  const { body, db, factoryId } = request
  // The product is inserted first, because the recipe needs its id.
  const product = db.insert('product', {
    ...checkProduct(body, request),
    factory_id: factoryId,
  })
  keepCategory(request, product)
  keepRecipe(request, product.id, body)
  // The view is created only now, so that its count includes the recipe lines just stored.
  return productView(request)(product)
}

/** Parses a category name. It must be unique, because products refer to categories by name. */
function requestedProductCategory(request: ApiRequest, own?: number): Kinds['product_category'] {
  const name = text(request.body.name, 'name') || refuse('请输入分类名称')
  // A category being renamed passes its own id, so keeping its name isn't a conflict.
  const isDuplicate = ownRows(request, 'product_category', { name }).some(({ id }) => id !== own)
  return isDuplicate ? refuse(`分类「${name}」已存在`) : { name }
}

function listProducts(request: ApiRequest) {
  // A missing parameter means no restriction, and for the category an empty one does too.
  const { status = 'all', keyword = '', category = 'all', product_type = 'all' } = request.query
  const rows = ownRows(request, 'product')
    .filter((row) => status === 'all' || row.status === status)
    .filter((row) => category === 'all' || !category || row.category === category)
    .filter((row) => product_type === 'all' || row.product_type === product_type)
    .filter((row) => mentions(keyword, row.name, row.specification))
  // Pages are cut before the view is applied, so counts and price ranges are calculated only for
  // the rows that are returned.
  const { list, total } = paged(rows, request.query)
  const shown = list.map(productView(request))
  return { list: shown, total }
}

function recipeOf(request: ApiRequest) {
  // Looks up the product among the factory's own rows first, and only then reads recipe lines by
  // its id.
  const list = ownRows(request, 'bom_item', { product_id: ownRow(request, 'product', request.id).id }).map(
    (row): AllFields<RecipeLine> => {
      const { name, reference_price } = itemOf(request, row.material_id)
      // A missing reference price becomes 0.
      return { ...row, material_name: name, unit_price: Number(reference_price) || 0 }
    },
  )
  return { list, total: list.length }
}

function tierPricesOf(request: ApiRequest) {
  // An empty parameter would split into one empty entry. With it removed the list is empty, and
  // then the prices of all tiers are returned.
  const tierIds = idsOf((request.query.tier_ids ?? '').split(',').filter(Boolean))
  const rows = ownRows(request, 'tier_price', {
    product_id: ownRow(request, 'product', request.id).id,
  }).filter(({ tier_id }) => !tierIds.length || tierIds.includes(tier_id))
  // The key joins product, tier and process step, for example 12_3_0 for a price that applies to
  // no particular step. Both maps have the same keys, so a price and its unit can be matched.
  const keyed = <T>(value: (row: TierPrice) => T) =>
    Object.fromEntries(
      rows.map((row) => [`${row.product_id}_${row.tier_id}_${row.process_step_id ?? 0}`, value(row)]),
    )
  return { prices: keyed((row) => row.unit_price), rate_units: keyed((row) => row.rate_unit_id) }
}

function deactivateProduct(request: ApiRequest) {
  const product = ownRow(request, 'product', request.id, '产品不存在')
  // A repeated request returns the product unchanged, without comparing the snapshot or writing
  // another log entry.
  if (product.status === 'inactive') return product
  // Clients send the whole row, but only a changed name or status is a conflict here.
  checkSnapshot(product, pick(Object(request.body.expected_snapshot) as Fields, 'name', 'status'))
  audit(request, '产品', `停用产品${product.name}`)
  // The row is kept with another status, so records that refer to it still find the product.
  return request.db.change('product', product.id, { status: 'inactive' })
}

function renameCategory(request: ApiRequest) {
  const category = ownRow(request, 'product_category', request.id)
  // Products hold the category's name, not its id. All that carry the old name must change along
  // with it, or they would no longer belong to this category.
  const next = requestedProductCategory(request, category.id)
  for (const product of ownRows(request, 'product', { category: category.name }))
    request.db.change('product', product.id, { category: next.name })
  return request.db.change('product_category', category.id, next)
}

/** Logs a change of the product's own price, which applies to workers without a tier price. */
function auditPrice(request: ApiRequest, { name, unit_price }: Product, price: number) {
  // Both prices are formatted before they are compared, but an entry is written only if the
  // numbers differ.
  const prices = [unit_price, price].map((each) => `${formatPrice(each)}元`)
  if (price !== unit_price) audit(request, '工价', `「${name}」单价由 ${prices.join(' 改为 ')}`)
}

function changePrices(request: ApiRequest) {
  // The list may arrive under either name; `prices` takes precedence.
  const prices = listOf(request.body.prices ?? request.body.items)
  if (!prices.length) refuse('没有要保存的单价')
  for (const { product_id, unit_price } of prices) {
    const price = notNegative(unit_price, '请填写有效单价')
    const product = ownRow(request, 'product', product_id)
    needUsablePrice(product, { unit_price: price })
    // A price sent back unchanged doesn't need the permission of a superior, so a whole list can
    // be saved when only some of it was edited.
    if (price !== product.unit_price) needSuperiorForOwnPrice(request, product)
    // Needs the product as read before the change, since the log entry names the old price.
    auditPrice(request, product, price)
    request.db.change('product', product.id, { unit_price: price })
    // Runs after the new price is stored, and for one product at a time.
    payUnpriced(request, { product_id: product.id })
  }
  // Counts the entries received, including those whose price was already the same.
  return { updated: prices.length }
}

/**
 * Endpoints for products, with their categories, prices and recipes. All members may read the products and
 * categories.
 */
export function addProductRoutes(api: Api) {
  api.get('/factory/products/:id/bom-materials', recipeOf)
  api.get('/factory/products/:id/tier-prices', tierPricesOf)
  api.post('/factory/products/batch-get', (request) => {
    const ids = idsOf(request.body.ids)
    // Ids that match none of the factory's products are left out, and the list follows the order
    // of the stored rows, not of the request.
    const list = ownRows(request, 'product')
      .filter(({ id }) => ids.includes(id))
      .map(productView(request))
    return { list, total: list.length }
  })
  api.get('/factory/products', listProducts)
  api.get('/products', listProducts)
  api.delete('/factory/products/:id', deactivateProduct)
  resource(api, '/factory/products', 'product', {
    // The body decides what permission is needed. If only `status` remains after the protected
    // fields are removed, the request counts as a restart; `status` with a name joins to two keys
    // and requires 'product.manage'. New products always require it. The validation of all fields
    // applies in both cases.
    check(fields, request, before) {
      // Users who may only deactivate products may also reactivate them, but not edit them.
      const isRestart = before && Object.keys(withoutProtectedFields(request.body)).join() === 'status'
      if (!isRestart) request.demand('product.manage')
      const product = checkProduct(fields, request, before)
      // Logged here because the previous price is at hand. A new product has no earlier price to
      // compare with.
      if (before) auditPrice(request, before, product.unit_price)
      return product
    },
    view: productView,
    // These steps follow the write: payUnpriced looks at the product by its id and needs the
    // stored price.
    after(done, product, request) {
      auditChanges('产品')(done, product, request)
      keepCategory(request, product)
      payUnpriced(request, { product_id: product.id })
    },
  })

  // Renaming has its own handler, because the products with the old name must be changed too.
  api.put('/factory/product-categories/:id', renameCategory)
  resource(api, '/factory/product-categories', 'product_category', {
    check: (_, request) => requestedProductCategory(request),
  })

  api.get('/product-prices', (request) => {
    // Inactive products are left out, unlike in the product list, which shows them unless a status
    // is requested.
    const list = ownRows(request, 'product', { status: 'active' }).map(({ id, name, unit, unit_price }) => ({
      product_id: id,
      product_name: name,
      unit,
      unit_price,
    }))
    return { list, total: list.length }
  })
  api.post('/product-prices/batch', changePrices)

  api.post('/factory/product-wizard', createWithRecipe)
}
