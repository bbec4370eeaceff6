import { coming, type Screens } from '@/shell/routing/screen'

export default {
  StaffPage: coming,
  PermissionWorkbench: () => import('./permissions/PermissionWorkbench.vue'),
  StaffEmployee: () => import('@/factory/staff/employees/StaffEmployee.vue'),
  StaffGroup: coming,
  StaffManager: coming,
  RoleManager: () => import('./roles/RoleManager.vue'),
  RolePacks: () => import('./role-packs/RolePacks.vue'),
} satisfies Screens
