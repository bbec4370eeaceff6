import type { Material } from '@/core/model/stock/stock'
import type { SpecMaterial } from './useMaterialForm'

interface Section {
  /** Undefined for specifications without a group. */
  group?: Material
  specs: SpecMaterial[]
}
/** The heading of a group, or one of its specifications. A flat list of lines can be shown page by page. */
type Line = { id: string; group?: Material; spec?: SpecMaterial }

/** Lists each group as a line, followed by its specifications. Specifications without a group are last. */
export function sectionLines(groups: Section[], orphans: SpecMaterial[]): Line[] {
  const sections = orphans.length ? [...groups, { specs: orphans }] : groups
  return sections.flatMap(({ group, specs }: Section) => [
    { id: `group-${group?.id}`, group },
    ...specs.map((spec) => ({ id: `spec-${spec.id}`, group, spec })),
  ])
}

/** Puts lines back into groups. The first line must be a group, as on the first page of `sectionLines`. */
export function groupLines(lines: Line[]): Section[] {
  const sections: Section[] = []
  for (const { group, spec } of lines) {
    if (!spec) sections.push({ group, specs: [] })
    else sections.at(-1)!.specs.push(spec)
  }
  return sections
}
