/*
 * Maps screen names to functions that import their pages, so a page is loaded when its function is
 * called. `satisfies` checks the map but keeps its exact keys.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  AdminDashboard: () => import('./dashboard/Dashboard.vue'),
  PromoterCenter: () => import('./promoter/center/PromoterCenter.vue'),
  PromoterTeam: () => import('./promoter/team/PromoterTeam.vue'),
  PromoterCommission: () => import('./promoter/commission/PromoterCommission.vue'),
  PromoterWithdraw: () => import('./promoter/withdraw/PromoterWithdraw.vue'),
  PromoterMaterials: () => import('./promoter/materials/PromoterMaterials.vue'),
} satisfies Screens
