import { coming, type Screens } from '@/shell/routing/screen'

export default {
  IndependentBorrowing: coming,
  IndependentBookkeeping: coming,
  IndependentBookkeepingCategories: coming,
  IndependentMemo: coming,
  SupplierPayments: coming,
  FactoryPersonalBookkeeping: coming,
  FactoryPersonalCategories: coming,
  FactoryBookkeeping: coming,
  FactoryBookkeepingRecords: coming,
  FactoryBookkeepingStats: coming,
  FactoryBookkeepingOverview: coming,
  FactoryBookkeepingAccounts: coming,
  FactoryBookkeepingCategories: coming,
  FactoryBookkeepingBudgets: coming,
  FactoryMemo: coming,
  BonusManage: coming,
  FamilyLedger: coming,
} satisfies Screens
