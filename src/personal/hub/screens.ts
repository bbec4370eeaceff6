/*
 * Maps screen names to functions that import their Vue components, so a component is requested
 * when its function is called. Two components serve two names each: MineTab.vue and BillPage.vue,
 * so a change to either affects both screens.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  IndependentMine: () => import('@/personal/hub/mine/MineTab.vue'),
  Profile: () => import('@/personal/hub/profile/Profile.vue'),
  IndependentReports: () => import('@/personal/hub/reports/Reports.vue'),
  IndependentAnnualReport: () => import('@/personal/hub/annual-report/AnnualReport.vue'),
  BillPage: () => import('@/personal/hub/bill/BillPage.vue'),
  FactoryMine: () => import('@/personal/hub/mine/MineTab.vue'),
  FactoryBill: () => import('@/personal/hub/bill/BillPage.vue'),
  FactoryHistory: () => import('@/personal/hub/factory-history/FactoryHistory.vue'),
  Notifications: () => import('@/personal/hub/messages/Notifications.vue'),
} satisfies Screens
