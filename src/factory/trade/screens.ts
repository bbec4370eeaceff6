import { coming, type Screens } from '@/shell/routing/screen'

export default {
  BossPurchases: () => import('@/factory/trade/purchases/BossPurchases.vue'),
  BossSales: () => import('@/factory/trade/sales/BossSales.vue'),
  FinanceHome: () => import('@/factory/trade/finance/FinanceHome.vue'),
  FinanceReports: () => import('@/factory/trade/statements/FinanceReports.vue'),
  FinanceVouchers: () => import('@/factory/trade/vouchers/FinanceVouchers.vue'),
  BossFinance: coming,
  AccountPeriod: () => import('@/factory/trade/account-period/AccountPeriod.vue'),
  SettlementReminders: () => import('@/factory/trade/settlement-reminders/SettlementReminders.vue'),
  Suppliers: () => import('@/factory/trade/suppliers/Suppliers.vue'),
  SupplierInviteCodes: coming,
  FactoryCustomers: () => import('@/factory/trade/customers/Customers.vue'),
  Reconcile: () => import('@/factory/trade/reconcile/Reconcile.vue'),
} satisfies Screens
