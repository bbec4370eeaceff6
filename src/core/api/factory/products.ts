/*
 * Builds the requests for products, their categories, prices and recipes, and for recipe templates
 * and production batches. Reads hand the server's reply to the caller as it is, and `products`
 * alone goes through `cachedRead`. Writes take one of two ways. Those through `outbox` carry a
 * domain such as 'products.update' and can be queued without a connection, while those through
 * `http` are sent directly and aren't kept if they fail. Several POST calls, such as the
 * estimates, take no write options, because they ask a question that needs a body.
 */
import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import { cachedRead } from '@/core/http/getCache'
import type { ExpectedSnapshot } from '@/core/model/office/factory'
import type {
  FactoryProduct,
  NewProduct,
  ProductCategory,
  ProductFields,
} from '@/core/model/products/products'
import type {
  BomTemplate,
  BomTemplateFields,
  ConservationResult,
  ConsumptionQuery,
  NewProductWithRecipe,
  NewProductionBatch,
  ProductDependency,
  ProductionBatch,
  RecipeConsumptionPlan,
  RecipeCorrection,
  RecipeEstimateRequest,
  RecipeEstimateResult,
  RecipeLine,
  RecipePart,
  RecipeReferences,
  RecipeReverseRequest,
  RecipeReverseResult,
} from '@/core/model/products/recipes'
import { outbox } from '@/core/outbox/outbox'
import type { Id, PageQuery, Rows } from '../types'
import { isRecord } from './expectedSnapshot'

/**
 * Used for adding and for updating, so an update must also contain each field that
 * `ProductCategory` requires, not just the changed ones. The id goes into the URL.
 */
type NewCategory = Omit<ProductCategory, 'id'>

/**
 * Filters that are sent as URL parameters. In `products`, their JSON text is also the cache key,
 * which depends on the order of the properties: {status, category} and {category, status} give two
 * keys for the same list. Properties that are undefined don't appear in the key.
 */
interface ProductQuery extends PageQuery {
  status?: string
  category?: string
  product_type?: string
  keyword?: string
}

/**
 * Shared by the cached and the uncached read, so both use the same URL and reply type.
 */
const getFactoryProducts = (query?: ProductQuery) =>
  http.get<Rows<FactoryProduct>>('/factory/products', { params: query })

/** Products, their prices and recipes. */
export const productsApi = {
  /** Also contains deactivated products, unless the query has a `status`. */
  products: (query: ProductQuery = {}) =>
    cachedRead('products', JSON.stringify(query), () => getFactoryProducts(query)),
  /** Like `products`, but never cached. */
  getFactoryProducts,
  // Reads by POST, with the ids in the body instead of the URL. Without ids, the request is still
  // sent, with an empty list.
  productsBatchGet: (ids: Id[] = []) =>
    http.post<Rows<FactoryProduct>>('/factory/products/batch-get', { ids }),
  addProduct: (body: NewProduct, options?: WriteOptions) =>
    http.post<FactoryProduct>('/factory/products', body, options),
  updateProduct: (id: Id, body: ProductFields = {}, options?: WriteOptions) =>
    outbox.put('products.update', path`/factory/products/${id}`, body, options),
  /**
   * Deactivates a product. `body` is its row as last loaded, or a record with that row as `expected_snapshot`.
   */
  deleteProduct(id: Id, body: ExpectedSnapshot | null = {}, options?: WriteOptions) {
    // A bare row is recognised by a non-empty `name` or `status` and the lack of an
    // `expected_snapshot`. So {name: 'Box'} counts as a row, but {expected_snapshot: row} and the
    // default {} don't. `isRecord` comes first, because reading a property of null would throw.
    const isRow = isRecord(body) && !body.expected_snapshot && Boolean(body.name || body.status)
    // {name: 'Box'} becomes {expected_snapshot: {name: 'Box'}}, null becomes {}, and other values
    // are sent unchanged.
    const data = isRow ? { expected_snapshot: body } : (body ?? {})
    return outbox.delete('products.disable', path`/factory/products/${id}`, data, options)
  },
  productCategories: () => http.get<Rows<ProductCategory>>('/factory/product-categories'),
  addProductCategory: (body: NewCategory, options?: WriteOptions) =>
    http.post<ProductCategory>('/factory/product-categories', body, options),
  updateProductCategory: (id: Id, body: NewCategory, options?: WriteOptions) =>
    http.put(path`/factory/product-categories/${id}`, body, options),
  deleteProductCategory: (id: Id, options?: WriteOptions) =>
    http.delete(path`/factory/product-categories/${id}`, options),
  productDefaultPrices: () => http.get('/product-prices'),
  // Carries the prices of several products in one request. Product ids must be numbers here.
  batchDefaultPrices: (
    body: { prices: { product_id: number; unit_price: number }[] },
    options?: WriteOptions,
  ) => http.post('/product-prices/batch', body, options),
  productBomMaterials: (id: Id) => http.get<Rows<RecipeLine>>(path`/factory/products/${id}/bom-materials`),
  /** `tier_ids` selects wage tiers, such as "3,4". */
  productTierPrices: (id: Id, query?: { tier_ids: string }) =>
    http.get(path`/factory/products/${id}/tier-prices`, { params: query }),
  /** What the product is made of, down to the raw materials, and what would prevent its production. */
  productDependency: (id: Id) => http.get<ProductDependency>(path`/factory/products/${id}/dependency`),
  // The id is sent under the name `material_id`.
  bomMaterialReferences: (itemId: Id) =>
    http.get<RecipeReferences>('/factory/bom-material-references', { params: { material_id: itemId } }),
  // Product and recipe travel in one request, so there is no second write that could fail on its
  // own.
  productWizard: (body: NewProductWithRecipe, options?: WriteOptions) =>
    http.post<FactoryProduct>('/factory/product-wizard', body, options),
  productWizardRecipeCheck: (body: { inputs: RecipePart[]; outputs: RecipePart[] }) =>
    http.post<ConservationResult>('/factory/product-wizard/recipe-check', body),
  /** The output to expect from a given input quantity. */
  recipeEstimate: (body: RecipeEstimateRequest) =>
    http.post<RecipeEstimateResult>('/factory/recipe-estimate', body),
  /** The inputs needed for a given output quantity. */
  recipeReverseEstimate: (body: RecipeReverseRequest) =>
    http.post<RecipeReverseResult>('/factory/recipe-reverse', body),
  /** Compares a recipe with the actual consumption, and suggests corrections. */
  recipeConsumptionPlan: (query: ConsumptionQuery) =>
    http.get<RecipeConsumptionPlan>('/factory/recipe-consumption/plan', { params: query }),
  recipeConsumptionApply: (body: RecipeCorrection, options?: WriteOptions) =>
    http.post<{ updated: unknown[] }>('/factory/recipe-consumption/apply', body, options),
}

/** Recipes for whole batches, and production by them. */
export const bomApi = {
  templates: () => http.get<Rows<BomTemplate>>('/bom/templates'),
  createTemplate: (body: BomTemplateFields, options?: WriteOptions) =>
    outbox.post('bom.templates.create', '/bom/templates', body, options),
  // Takes just the fields to change. `status` can be set here, but isn't among the fields for a
  // new template. The caller puts `expected_snapshot` into the body itself.
  updateTemplate: (
    id: number,
    body: Partial<BomTemplateFields & Pick<BomTemplate, 'status'>> & { expected_snapshot?: object },
    options?: WriteOptions,
  ) => outbox.put('bom.templates.update', path`/bom/templates/${id}`, body, options),
  // The undefined stands in the place of the body, so that `options` remains the fourth argument.
  deleteTemplate: (id: number, options?: WriteOptions) =>
    outbox.delete('bom.templates.delete', path`/bom/templates/${id}`, undefined, options),
  // The reply is typed as partial, so callers must expect fields of the batch to be absent.
  createProductionBatch: (body: NewProductionBatch, options?: WriteOptions) =>
    outbox.post<Partial<ProductionBatch>>('production.batch', '/factory/production/batch', body, options),
}
