/*
 * Maps the names of the staff screens to functions that import their components on demand. The
 * paths that begin with `./` are relative to this folder, so they must change if the map is moved.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  StaffPage: () => import('@/factory/staff/hub/StaffPage.vue'),
  PermissionWorkbench: () => import('./permissions/PermissionWorkbench.vue'),
  StaffEmployee: () => import('@/factory/staff/employees/StaffEmployee.vue'),
  StaffGroup: () => import('./groups/StaffGroup.vue'),
  StaffManager: () => import('@/factory/staff/managers/StaffManager.vue'),
  RoleManager: () => import('./roles/RoleManager.vue'),
  RolePacks: () => import('./role-packs/RolePacks.vue'),
} satisfies Screens
