/*
 * Maps screen names to dynamic imports, so this table loads a page only when its function is
 * called.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  BossDashboard: () => import('./dashboard/BossDashboard.vue'),
  BossSettings: () => import('./settings/BossSettings.vue'),
  MasterDataImport: () => import('./import/MasterDataImport.vue'),
  AnnouncePage: () => import('./announce/AnnouncePage.vue'),
  AuditLogs: () => import('./audit/AuditLogs.vue'),
} satisfies Screens
