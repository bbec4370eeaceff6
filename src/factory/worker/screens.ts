/*
 * Maps the names of the worker screens to functions that import their components. An import starts
 * when its function is called, so a screen's code isn't needed before that. `satisfies` checks the
 * map against `Screens` but keeps the exact keys.
 */
import type { Screens } from '@/shell/routing/screen'

export default {
  // This key differs from its file name, so neither can be derived from the other.
  WorkerBorrowingApply: () => import('./advances/WorkerAdvances.vue'),
  WorkerAttendance: () => import('./attendance/WorkerAttendance.vue'),
  WorkerHome: () => import('./home/WorkerHome.vue'),
  WorkerRecords: () => import('./records/WorkerRecords.vue'),
  WorkerSalary: () => import('./salary/WorkerSalary.vue'),
  GroupReport: () => import('./group-report/GroupReport.vue'),
  WorkerAnnual: () => import('./annual/WorkerAnnual.vue'),
  WorkerDispatch: () => import('./dispatch/WorkerDispatch.vue'),
  ShiftHandover: () => import('./handover/ShiftHandover.vue'),
  TeamDashboard: () => import('./team/TeamDashboard.vue'),
  MySalary: () => import('./my-salary/MySalary.vue'),
} satisfies Screens
