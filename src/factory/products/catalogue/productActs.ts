import type { FactoryProduct } from '@/core/model/production'
import { isActive } from './productFacts'

/** What can be done with a product of the catalogue. */
export type ProductAct = 'edit' | 'delete' | 'recipe' | 'label' | 'pricing' | 'restart'

export const EDITS = { key: 'edit', label: '编辑', type: 'primary' as const }
const DELETES = { key: 'delete', label: '删除', type: 'danger' as const }
const RESTARTS = { key: 'restart', label: '重新启用', type: 'primary' as const }

/** A deleted product stays in the list, stopped, and can be started again. */
export const endOf = (product: FactoryProduct) => (isActive(product) ? DELETES : RESTARTS)
