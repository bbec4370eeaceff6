import type { Material } from '@/core/model/stock/stock'

const joinFacts = (facts: (string | false | null | undefined)[], between: string) =>
  facts.filter(Boolean).join(between)
const specOf = ({ spec, specification }: Material) => spec || specification

/** Name, model and specification, such as "螺丝 M8 20mm". */
export const materialName = (material: Material) =>
  joinFacts([material.name, material.model, specOf(material)], ' ').trim()

/** Model, specification, grade and unit with their labels; "未填规格" if all are missing. */
export function materialDetail(material: Material): string {
  const { model, material_grade: grade, unit } = material
  const spec = specOf(material)
  const facts = [
    model && `型号：${model}`,
    spec && `规格：${spec}`,
    grade && `材质：${grade}`,
    unit && `单位：${unit}`,
  ]
  return joinFacts(facts, ' · ') || '未填规格'
}

/**
 * Finds a material by its id, or else the first one whose name contains the text; undefined if there is none.
 * Groups are ignored.
 */
export function findMaterial(materials: Material[], searchText: string, id?: number) {
  const bought = materials.filter(({ is_group }) => !Number(is_group))
  const wanted = searchText.trim().toLowerCase()
  return (
    bought.find((material) => material.id === id) ??
    (wanted ? bought.find(({ name }) => name.toLowerCase().includes(wanted)) : undefined)
  )
}
