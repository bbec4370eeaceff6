import { coming, type Screens } from '@/shell/routing/screen'

export default {
  BossPurchases: coming,
  BossSales: coming,
  FinanceHome: coming,
  FinanceReports: coming,
  FinanceVouchers: coming,
  BossFinance: coming,
  AccountPeriod: coming,
  SettlementReminders: coming,
  Suppliers: coming,
  SupplierInviteCodes: coming,
  FactoryCustomers: coming,
  Reconcile: coming,
} satisfies Screens
