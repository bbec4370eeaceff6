/*
 * Maps screen names to report pages, imported only when called.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  ReportCenter: () => import('./center/ReportCenter.vue'),
  FactoryAnnualReport: () => import('./annual/AnnualReport.vue'),
} satisfies Screens
