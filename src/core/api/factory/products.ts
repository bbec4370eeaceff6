import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import { cachedRead } from '@/core/http/getCache'
import type { ExpectedSnapshot } from '@/core/model/office/factory'
import type { FactoryProduct, NewProduct, ProductFields } from '@/core/model/products/products'
import type {
  ConservationResult,
  ProductDependency,
  RecipeConsumptionPlan,
  RecipeEstimateResult,
  RecipeReferences,
  RecipeReverseResult,
} from '@/core/model/products/recipes'
import { outbox } from '@/core/outbox/outbox'
import type { Body, Id, Query, ReadOptions, Rows } from '../types'
import { isRecord } from './seen'

const getFactoryProducts = (query?: Query, options?: ReadOptions) =>
  http.get<Rows<FactoryProduct>>('/factory/products', { ...options, params: query })

/** What a factory makes, what it pays for it, and what goes into it. */
export const productsApi = {
  products: (query: Query = {}, options?: ReadOptions) =>
    cachedRead('products', JSON.stringify(query), () => getFactoryProducts(query, options)),
  getFactoryProducts,
  productsBatchGet: (ids: Id[] = []) =>
    http.post<Rows<FactoryProduct>>('/factory/products/batch-get', { ids }),
  addProduct: (body: NewProduct, options?: WriteOptions) =>
    http.post<FactoryProduct>('/factory/products', body, options),
  updateProduct: (id: Id, body: ProductFields = {}, options?: WriteOptions) =>
    outbox.put('products.update', path`/factory/products/${id}`, body, options),
  /** Takes the product's row itself too, as the state that the client last saw. */
  deleteProduct(id: Id, body: ExpectedSnapshot | null = {}, options?: WriteOptions) {
    const isRow = isRecord(body) && !body.expected_snapshot && Boolean(body.name || body.status)
    const sent = isRow ? { expected_snapshot: body } : (body ?? {})
    return outbox.delete('products.disable', path`/factory/products/${id}`, sent, options)
  },
  productCategories: () => http.get<Rows<{ id: number; name: string }>>('/factory/product-categories'),
  addProductCategory: (body: { name: string }, options?: WriteOptions) =>
    http.post<{ id: number; name: string }>('/factory/product-categories', body, options),
  updateProductCategory: (id: Id, body: { name: string }, options?: WriteOptions) =>
    http.put(path`/factory/product-categories/${id}`, body, options),
  deleteProductCategory: (id: Id, options?: WriteOptions) =>
    http.delete(path`/factory/product-categories/${id}`, options),
  productDefaultPrices: (query: Query = {}) => http.get('/product-prices', { params: query }),
  batchDefaultPrices: (body: Body, options?: WriteOptions) =>
    http.post('/product-prices/batch', body, options),
  productBomMaterials: <T = unknown>(id: Id) => http.get<T>(path`/factory/products/${id}/bom-materials`),
  productTierPrices: <T = unknown>(id: Id, query?: Query) =>
    http.get<T>(path`/factory/products/${id}/tier-prices`, { params: query }),
  productDependency: <T = ProductDependency>(id: Id) => http.get<T>(path`/factory/products/${id}/dependency`),
  bomMaterialReferences: (itemId: Id) =>
    http.get<RecipeReferences>('/factory/bom-material-references', { params: { material_id: itemId } }),
  productWizard: <T = FactoryProduct>(body: Body, options?: WriteOptions) =>
    http.post<T>('/factory/product-wizard', body, options),
  productWizardRecipeCheck: <T = ConservationResult>(body: Body) =>
    http.post<T>('/factory/product-wizard/recipe-check', body),
  recipeEstimate: <T = RecipeEstimateResult>(body: Body) => http.post<T>('/factory/recipe-estimate', body),
  recipeReverseEstimate: <T = RecipeReverseResult>(body: Body) =>
    http.post<T>('/factory/recipe-reverse', body),
  recipeConsumptionPlan: <T = RecipeConsumptionPlan>(query?: Query) =>
    http.get<T>('/factory/recipe-consumption/plan', { params: query }),
  recipeConsumptionApply: <T = { updated: unknown[] }>(body: Body, options?: WriteOptions) =>
    http.post<T>('/factory/recipe-consumption/apply', body, options),
}
