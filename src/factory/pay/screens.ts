/*
 * Maps screen names to functions that import the component when called, so each screen loads on
 * demand.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  SalaryCenter: () => import('./salary-center/SalaryCenter.vue'),
  OtherIncome: () => import('./other-income/OtherIncome.vue'),
  SalaryWizard: () => import('./salary-wizard/SalaryWizard.vue'),
  BossBorrowing: () => import('./advances/BossAdvances.vue'),
} satisfies Screens
