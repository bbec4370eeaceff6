import type { Material } from '@/core/model/stock/stock'
import type { SpecMaterial } from './useMaterialForm'

interface Section {
  /** None: what belongs to no group. */
  group?: Material
  specs: SpecMaterial[]
}
/** A group's head or one of its specifications: a long list is shown line by line. */
type Line = { id: string; group?: Material; spec?: SpecMaterial }

export function sectionLines(groups: Section[], orphans: SpecMaterial[]): Line[] {
  const sections = orphans.length ? [...groups, { specs: orphans }] : groups
  return sections.flatMap(({ group, specs }: Section) => [
    { id: `group-${group?.id}`, group },
    ...specs.map((spec) => ({ id: `spec-${spec.id}`, group, spec })),
  ])
}

/** The lines in sight as they stand together. */
export function inSections(lines: Line[]): Section[] {
  const sections: Section[] = []
  for (const { group, spec } of lines) {
    if (!spec) sections.push({ group, specs: [] })
    else sections.at(-1)!.specs.push(spec)
  }
  return sections
}
