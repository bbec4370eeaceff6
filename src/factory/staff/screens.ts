import { coming, type Screens } from '@/shell/routing/screen'

export default {
  StaffPage: coming,
  PermissionWorkbench: coming,
  StaffEmployee: coming,
  StaffGroup: coming,
  StaffManager: coming,
  RoleManager: coming,
  RolePacks: coming,
} satisfies Screens
