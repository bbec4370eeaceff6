/*
 * Maps each screen's name to a function that imports its component, so a component is loaded only
 * once its function is called. `satisfies` checks the map against `Screens` but keeps the exact
 * names in its type.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  BossDashboard: () => import('@/factory/shell/dashboard/BossDashboard.vue'),
  FactoryAllFunctions: () => import('@/factory/shell/menu/AllFunctions.vue'),
  BossSettings: () => import('@/factory/shell/settings/BossSettings.vue'),
  MasterDataImport: () => import('@/factory/shell/import/MasterDataImport.vue'),
  AnnouncePage: () => import('@/factory/shell/announce/AnnouncePage.vue'),
  AuditLogs: () => import('@/factory/shell/audit/AuditLogs.vue'),
} satisfies Screens
