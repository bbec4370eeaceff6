import type { Screens } from '@/shell/routing/screen'

export default {
  WorkerHome: () => import('@/factory/worker/home/WorkerHome.vue'),
  WorkerRecords: () => import('@/factory/worker/records/WorkerRecords.vue'),
  WorkerSalary: () => import('@/factory/worker/salary/WorkerSalary.vue'),
  GroupReport: () => import('@/factory/worker/group-report/GroupReport.vue'),
  WorkerAnnual: () => import('@/factory/worker/annual/WorkerAnnual.vue'),
  WorkerDispatch: () => import('@/factory/worker/dispatch/WorkerDispatch.vue'),
  ShiftHandover: () => import('@/factory/worker/handover/ShiftHandover.vue'),
  TeamDashboard: () => import('@/factory/worker/team/TeamDashboard.vue'),
  MySalary: () => import('@/factory/worker/my-salary/MySalary.vue'),
} satisfies Screens
