import type { Screens } from '@/shell/routing/screen'

const bookkeeping = () => import('./bookkeeping/PersonalBookkeeping.vue')
const categories = () => import('./categories/BookkeepingCategories.vue')
const memo = () => import('./memo/Memo.vue')

export default {
  IndependentBorrowing: () => import('./borrowing/Borrowing.vue'),
  IndependentBookkeeping: bookkeeping,
  IndependentBookkeepingCategories: categories,
  IndependentMemo: memo,
  SupplierPayments: () => import('./supplier/SupplierPayments.vue'),
  FactoryPersonalBookkeeping: bookkeeping,
  FactoryPersonalCategories: categories,
  FactoryBookkeeping: () => import('./quick-entry/Bookkeeping.vue'),
  FactoryBookkeepingRecords: () => import('./records/BookkeepingRecords.vue'),
  FactoryBookkeepingStats: () => import('./stats/BookkeepingStats.vue'),
  FactoryBookkeepingOverview: () => import('./overview/BookkeepingOverview.vue'),
  FactoryBookkeepingAccounts: () => import('./accounts/BookkeepingAccounts.vue'),
  FactoryBookkeepingCategories: categories,
  FactoryBookkeepingBudgets: () => import('./budgets/BookkeepingBudgets.vue'),
  FactoryMemo: memo,
  BonusManage: () => import('./bonuses/BonusManage.vue'),
  FamilyLedger: () => import('./family/FamilyLedger.vue'),
} satisfies Screens
