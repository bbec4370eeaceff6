import { factoryApi } from '@/core/api/factory'
import type { FactoryProduct } from '@/core/model/products/products'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { bodyOfEdit, formOfProduct, wrongInEdit } from './productEdit'

/**
 * Form for editing a product within the catalogue. `saved` receives the product with its new name; the other
 * fields still have their old values.
 */
export const useProductEdit = (saved?: (product: FactoryProduct) => void) =>
  useFormSheet({
    fields: formOfProduct,
    wrong: wrongInEdit,
    body: bodyOfEdit,
    change: (edit, options, { id }: FactoryProduct) => factoryApi.updateProduct(id, edit, options),
    outboxDomain: 'products.update',
    saved: (_, { name }, product) => saved?.({ ...product, name: name ?? product.name }),
    done: '已保存',
    failed: '保存失败',
  })
