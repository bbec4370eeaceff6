import { coming, type Screens } from '@/shell/routing/screen'

export default {
  AdminDashboard: () => import('./dashboard/Dashboard.vue'),
  PromoterCenter: coming,
  PromoterTeam: coming,
  PromoterCommission: coming,
  PromoterWithdraw: coming,
  PromoterMaterials: coming,
} satisfies Screens
