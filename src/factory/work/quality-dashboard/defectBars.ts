import type { QualityStats } from '@/core/model/work/quality'

const SHOWN = 5

/** The first five defects, each with its frequency in percent of the most frequent one. */
export function defectBars(defects?: QualityStats['top_defects'] | null) {
  const shown = (defects ?? []).slice(0, SHOWN)
  const most = Math.max(0, ...shown.map(({ count }) => Number(count) || 0))
  return shown.map(({ defect_name, count }) => ({
    defect_name,
    count: count ?? 0,
    percent: most ? ((Number(count) || 0) / most) * 100 : 0,
  }))
}
