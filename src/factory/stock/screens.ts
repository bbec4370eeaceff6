import type { Screens } from '@/shell/routing/screen'

export default {
  BossWarehouse: () => import('./warehouse/BossWarehouse.vue'),
  ToolLending: () => import('./tool-lending/ToolLending.vue'),
  InventoryManage: () => import('./inventory/InventoryManage.vue'),
  ProductionCard: () => import('./production-card/ProductionCard.vue'),
  QualityManage: () => import('./quality/QualityManage.vue'),
  QualityDashboard: () => import('./quality-dashboard/QualityDashboard.vue'),
  SupplyChainTrace: () => import('./supply-chain-trace/SupplyChainTrace.vue'),
  ProgressBoard: () => import('./progress-board/ProgressBoard.vue'),
  BossDispatch: () => import('./dispatch/BossDispatch.vue'),
  TicketPrint: () => import('./ticket-print/TicketPrint.vue'),
  Equipment: () => import('./equipment/Equipment.vue'),
  ScrapManage: () => import('./scrap/ScrapManage.vue'),
  MultiWarehouse: () => import('./multi-warehouse/MultiWarehouse.vue'),
} satisfies Screens
