import { coming, type Screens } from '@/shell/routing/screen'

export default {
  BossPurchases: () => import('@/factory/trade/purchases/BossPurchases.vue'),
  BossSales: () => import('@/factory/trade/sales/BossSales.vue'),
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
