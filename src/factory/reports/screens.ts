import { coming, type Screens } from '@/shell/routing/screen'

export default {
  ReportCenter: () => import('@/factory/reports/center/ReportCenter.vue'),
  FactoryAnnualReport: coming,
} satisfies Screens
