/*
 * Maps screen names to functions that import their components. An import starts only when its
 * function is called, so loading this table loads none of the screens.
 */
import type { Screens } from '@/shell/routing/screen'

/**
 * `satisfies` checks the table against `Screens` but keeps its own type, so the exact screen names
 * remain known to importers.
 */
export default {
  BossSecondment: () => import('./secondment/BossSecondment.vue'),
  BossExit: () => import('./exit/BossExit.vue'),
  BossAttendance: () => import('./attendance/BossAttendance.vue'),
  Reputation: () => import('./reputation/Reputation.vue'),
  ContractPage: () => import('./contracts/ContractPage.vue'),
  BossLeave: () => import('./leave/BossLeave.vue'),
  WorkReports: () => import('./work-reports/WorkReports.vue'),
  StaffPage: () => import('./hub/StaffPage.vue'),
  PermissionWorkbench: () => import('./permissions/PermissionWorkbench.vue'),
  StaffEmployee: () => import('./employees/StaffEmployee.vue'),
  StaffGroup: () => import('./groups/StaffGroup.vue'),
  StaffManager: () => import('./managers/StaffManager.vue'),
  RoleManager: () => import('./roles/RoleManager.vue'),
  RolePacks: () => import('./role-packs/RolePacks.vue'),
} satisfies Screens
