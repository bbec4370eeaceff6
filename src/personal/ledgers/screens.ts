import { coming, type Screens } from '@/shell/routing/screen'

const categories = () => import('./categories/BookkeepingCategories.vue')

export default {
  IndependentBorrowing: coming,
  IndependentBookkeeping: coming,
  IndependentBookkeepingCategories: categories,
  IndependentMemo: coming,
  SupplierPayments: coming,
  FactoryPersonalBookkeeping: coming,
  FactoryPersonalCategories: categories,
  FactoryBookkeeping: coming,
  FactoryBookkeepingRecords: coming,
  FactoryBookkeepingStats: coming,
  FactoryBookkeepingOverview: coming,
  FactoryBookkeepingAccounts: coming,
  FactoryBookkeepingCategories: categories,
  FactoryBookkeepingBudgets: coming,
  FactoryMemo: coming,
  BonusManage: coming,
  FamilyLedger: coming,
} satisfies Screens
