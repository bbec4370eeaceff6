import type { Screens } from '@/shell/routing/screen'

export default {
  ReportCenter: () => import('@/factory/reports/center/ReportCenter.vue'),
  FactoryAnnualReport: () => import('@/factory/reports/annual/AnnualReport.vue'),
} satisfies Screens
