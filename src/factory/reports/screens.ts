import { coming, type Screens } from '@/shell/routing/screen'

export default {
  ReportCenter: coming,
  FactoryAnnualReport: coming,
} satisfies Screens
