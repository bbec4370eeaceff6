import { coming, type Screens } from '@/shell/routing/screen'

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
  FactoryBookkeeping: coming,
  FactoryBookkeepingRecords: coming,
  FactoryBookkeepingStats: coming,
  FactoryBookkeepingOverview: coming,
  FactoryBookkeepingAccounts: coming,
  FactoryBookkeepingCategories: categories,
  FactoryBookkeepingBudgets: coming,
  FactoryMemo: memo,
  BonusManage: () => import('./bonuses/BonusManage.vue'),
  FamilyLedger: coming,
} satisfies Screens
