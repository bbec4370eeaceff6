import { computed } from 'vue'
import { materialApi } from '@/core/api/factory/stock'
import { groupBy } from '@/core/groupBy'
import type { Material } from '@/core/model/stock/stock'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { materialBody, materialForm, newMaterialBody, wrongInMaterial } from './materialForm'

const isGroup = ({ is_group }: Material) => Boolean(Number(is_group))

/** Separates the given materials into groups and specifications, and provides the form for both. */
export function useMaterialForm(materials: () => Material[]) {
  const materialGroups = computed(() => materials().filter(isGroup))
  const groupNames = computed(() => new Map(materialGroups.value.map(({ id, name }) => [id, name])))
  const specMaterials = computed(() =>
    materials()
      .filter((material) => !isGroup(material))
      .map((spec) => ({ ...spec, group_name: groupNames.value.get(spec.parent_id ?? 0) ?? '未分组' })),
  )
  const specsByGroup = computed(() =>
    groupBy(specMaterials.value, ({ parent_id }) =>
      groupNames.value.has(parent_id ?? 0) ? parent_id! : undefined,
    ),
  )

  const form = useFormSheet({
    name: 'material',
    fields: (material?: Material) => materialForm(material),
    wrong: (fields, material) => wrongInMaterial(fields, Boolean(material)),
    body: materialBody,
    send: (body, options) => materialApi.create(newMaterialBody(body), options),
    change: (edit, options, material) => materialApi.update(material.id, edit, options),
    outboxDomain: 'materials.update',
    done: '保存成功',
    failed: '保存失败',
  })

  return {
    form,
    materialGroups,
    specMaterials,
    specsOf: (groupId: number) => specsByGroup.value.get(groupId) ?? [],
    /** Specifications without a group, or whose group isn't among the loaded materials. */
    orphanSpecs: computed(() => specsByGroup.value.get(undefined) ?? []),
    openGroupDialog() {
      form.open()
      form.fields.mode = 'group'
    },
    /** A new specification in a group starts with the values of the group. */
    openSpecDialog(group?: Material) {
      form.open()
      if (group) Object.assign(form.fields, materialForm({ ...group, is_group: 0, parent_id: group.id }))
    },
    editMaterial: (material: Material) => form.open(material),
  }
}
/** Material specification with the name of its group. */
export type SpecMaterial = ReturnType<typeof useMaterialForm>['specMaterials']['value'][number]
