import type { FactoryProduct } from '@/core/model/products/products'
import { useUserStore } from '@/core/stores/user'
import { isActive } from './productFacts'

/**
 * An action for a product in the catalogue. `label` selects or deselects it for printing labels; `restart`
 * activates a deleted product again.
 */
export type ProductAct = 'edit' | 'delete' | 'recipe' | 'label' | 'pricing' | 'restart'

const EDITS = { key: 'edit', label: '编辑', type: 'primary' as const }
const DELETES = { key: 'delete', label: '删除', type: 'danger' as const }
const RESTARTS = { key: 'restart', label: '重新启用', type: 'primary' as const }

/**
 * `actsOn` returns the actions that the user may perform on a product: editing, the given ones (`between`),
 * and deleting. For a deleted product, which stays in the list, the last one is activating it again.
 */
export function useProductActs() {
  const { hasPermission } = useUserStore()
  const mayEdit = hasPermission('product.manage')
  const mayDelete = mayEdit || hasPermission('product.delete')
  return {
    /** Whether the user may delete products and activate them again. */
    mayDelete,
    actsOn: (product: FactoryProduct, ...between: { key: ProductAct; label: string }[]) => [
      ...(mayEdit ? [EDITS] : []),
      ...between,
      ...(mayDelete ? [isActive(product) ? DELETES : RESTARTS] : []),
    ],
  }
}
