const LABELS: Record<string, string> = {
  material: '原材料',
  raw_material: '原材料',
  raw: '原材料',
  semi: '半成品',
  semi_finished: '半成品',
  product: '成品',
  finished: '成品',
  defective: '次品',
  waste: '废料',
  scrap: '废料',
}

/** What a warehouse is for. It was written down in several ways; what is none of them shows as it is. */
export const warehouseTypeLabel = (value?: string | null): string =>
  Object.hasOwn(LABELS, value ?? '') ? LABELS[value!]! : (value ?? '')
