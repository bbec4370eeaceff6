import type { Screens } from '@/shell/routing/screen'

export default {
  BossPurchases: () => import('@/factory/trade/purchases/BossPurchases.vue'),
  BossSales: () => import('@/factory/trade/sales/BossSales.vue'),
  FinanceHome: () => import('@/factory/trade/finance/FinanceHome.vue'),
  FinanceReports: () => import('@/factory/trade/statements/FinanceReports.vue'),
  FinanceVouchers: () => import('@/factory/trade/vouchers/FinanceVouchers.vue'),
  BossFinance: () => import('@/factory/trade/boss-finance/BossFinance.vue'),
  AccountPeriod: () => import('@/factory/trade/account-period/AccountPeriod.vue'),
  SettlementReminders: () => import('@/factory/trade/settlement-reminders/SettlementReminders.vue'),
  Suppliers: () => import('@/factory/trade/suppliers/Suppliers.vue'),
  SupplierInviteCodes: () => import('@/factory/trade/supplier-invite-codes/SupplierInviteCodes.vue'),
  FactoryCustomers: () => import('@/factory/trade/customers/Customers.vue'),
  Reconcile: () => import('@/factory/trade/reconcile/Reconcile.vue'),
} satisfies Screens
