/** What can be done with a product of the catalogue. */
export type ProductAct = 'edit' | 'delete' | 'recipe' | 'label' | 'pricing'

export const EDITS = { key: 'edit', label: '编辑', type: 'primary' as const }
export const DELETES = { key: 'delete', label: '删除', type: 'danger' as const }
