/*
 * Maps screen names to functions that import their component when called, so a screen's code isn't
 * loaded before it is needed. `satisfies` checks the table against `Screens` but keeps its exact
 * keys in the exported type.
 */
import type { Screens } from '@/shell/routing/screen'

/**
 * Loaders used under several names are shared constants.
 */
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
  FactoryBookkeepingCategories: categories,
  FactoryMemo: memo,
  BonusManage: () => import('./bonuses/BonusManage.vue'),
  FamilyLedger: () => import('./family/FamilyLedger.vue'),
} satisfies Screens
