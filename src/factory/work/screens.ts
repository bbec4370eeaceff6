/*
 * Maps screen names to functions that import the Vue components, so that listing a screen here
 * doesn't load its component yet.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  ProductionCard: () => import('./production-card/ProductionCard.vue'),
  QualityManage: () => import('./quality/QualityManage.vue'),
  QualityDashboard: () => import('./quality-dashboard/QualityDashboard.vue'),
  ProgressBoard: () => import('./progress-board/ProgressBoard.vue'),
  BossDispatch: () => import('./dispatch/BossDispatch.vue'),
  TicketPrint: () => import('./ticket-print/TicketPrint.vue'),
} satisfies Screens
