/*
 * Maps the names of trade screens to functions that import their components, so a screen's import
 * starts when its function is called; `satisfies` checks the map against `Screens`.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  BossPurchases: () => import('./purchases/BossPurchases.vue'),
  BossSales: () => import('./sales/BossSales.vue'),
  AccountPeriod: () => import('./account-period/AccountPeriod.vue'),
  SettlementReminders: () => import('./settlement-reminders/SettlementReminders.vue'),
  Suppliers: () => import('./suppliers/Suppliers.vue'),
  SupplierInviteCodes: () => import('./supplier-invite-codes/SupplierInviteCodes.vue'),
  FactoryCustomers: () => import('./customers/Customers.vue'),
} satisfies Screens
