/*
 * Maps each screen name to a function that imports its Vue component, so the component's code
 * loads when that function is first called, not with this map.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  BossWarehouse: () => import('./warehouse/BossWarehouse.vue'),
  ToolLending: () => import('./tool-lending/ToolLending.vue'),
  InventoryManage: () => import('./inventory/InventoryManage.vue'),
  SupplyChainTrace: () => import('./supply-chain-trace/SupplyChainTrace.vue'),
  Equipment: () => import('./equipment/Equipment.vue'),
  ScrapManage: () => import('./scrap/ScrapManage.vue'),
  MultiWarehouse: () => import('./multi-warehouse/MultiWarehouse.vue'),
} satisfies Screens
