/*
 * Maps screen names to functions that import their Vue components. The imports are dynamic, so
 * loading this map loads none of the components; each is requested when its function is called.
 */
import type { Screens } from '@/shell/routing/screen'

/**
 * `satisfies` checks the entries against `Screens` but keeps the exact names in the exported type.
 */
export default {
  FinanceHome: () => import('./finance/FinanceHome.vue'),
  FinanceReports: () => import('./statements/FinanceReports.vue'),
  FinanceVouchers: () => import('./vouchers/FinanceVouchers.vue'),
  BossFinance: () => import('./boss-finance/BossFinance.vue'),
  Reconcile: () => import('./reconcile/Reconcile.vue'),
  FactoryBookkeeping: () => import('./cash/quick-entry/Bookkeeping.vue'),
  FactoryBookkeepingRecords: () => import('./cash/records/BookkeepingRecords.vue'),
  FactoryBookkeepingStats: () => import('./cash/stats/BookkeepingStats.vue'),
  FactoryBookkeepingOverview: () => import('./cash/overview/BookkeepingOverview.vue'),
  FactoryBookkeepingAccounts: () => import('./cash/accounts/BookkeepingAccounts.vue'),
  FactoryBookkeepingBudgets: () => import('./cash/budgets/BookkeepingBudgets.vue'),
} satisfies Screens
