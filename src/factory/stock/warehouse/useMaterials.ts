/*
 * Keeps the search text and category, loads the matching materials and lets the user switch a
 * material on or off. The loaded rows also go to the material form as a getter, so its groups and
 * specifications follow each reload. The result is one reactive object, so callers read and write
 * the refs in it without `.value`.
 */
import { computed, reactive, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import type { Material } from '@/core/model/stock/stock'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useRows } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { useMaterialForm } from './useMaterialForm'

export const isActiveMaterial = ({ status }: Material) => status === 'active'

/**
 * The materials that match the search text and category, including disabled ones, with the form and actions
 * for them.
 */
export function useMaterials() {
  const matKeyword = ref('')
  const matCategory = ref('all')
  const list = useRows(
    () => ({
      keyword: matKeyword.value || undefined,
      category: matCategory.value === 'all' ? undefined : matCategory.value,
    }),
    factoryApi.materials,
    ['inventory'],
  )
  const materialList = computed(() => list.data ?? [])
  // A category appears once however many rows have it; rows without one add nothing, since flatMap
  // flattens the empty array away.
  const matCategoryOptions = computed(() => [
    { value: 'all', label: '全部品类' },
    ...[...new Set(materialList.value.map(({ category }) => category))].flatMap((category) =>
      category ? { value: category, label: category } : [],
    ),
  ])

  const { submit } = useSubmit()
  const toggleMaterial = (material: Material) =>
    submit({
      // A status other than 'active' becomes 'active'; `saved` picks its message from this body.
      body: () => ({ id: material.id, status: isActiveMaterial(material) ? 'inactive' : 'active' }),
      send: ({ id, status }, options) => factoryApi.toggleMaterial(id, { status }, options),
      saved: (_, { status }) => toast.success(status === 'active' ? '已启用' : '已停用'),
      failed: '操作失败',
    })

  return reactive({
    list,
    matKeyword,
    matCategory,
    matCategoryOptions,
    toggleMaterial,
    ...useMaterialForm(() => materialList.value),
  })
}
export type Materials = ReturnType<typeof useMaterials>
