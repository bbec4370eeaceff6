/*
 * Maps screen names to functions that import the matching Vue component. An import starts when its
 * function is called, not when this table is loaded.
 */
import type { Screens } from '@/shell/routing/screen'

/**
 * `satisfies` checks the table against `Screens` but keeps its own keys in the exported type, so a
 * misspelt name can still be noticed where the table is used.
 */
export default {
  WorkerBorrowingApply: () => import('@/factory/payroll/worker-borrowing/WorkerBorrowingApply.vue'),
  WorkerAttendance: () => import('@/factory/payroll/worker-attendance/WorkerAttendance.vue'),
  SalaryCenter: () => import('./salary-center/SalaryCenter.vue'),
  OtherIncome: () => import('./other-income/OtherIncome.vue'),
  BossSecondment: () => import('@/factory/payroll/secondment/BossSecondment.vue'),
  BossExit: () => import('@/factory/payroll/exit/BossExit.vue'),
  BossAttendance: () => import('@/factory/payroll/attendance/BossAttendance.vue'),
  Reputation: () => import('./reputation/Reputation.vue'),
  ContractPage: () => import('./contracts/ContractPage.vue'),
  SalaryWizard: () => import('./salary-wizard/SalaryWizard.vue'),
  BossBorrowing: () => import('@/factory/payroll/borrowing/BossBorrowing.vue'),
  BossLeave: () => import('@/factory/payroll/leave/BossLeave.vue'),
  WorkReports: () => import('./work-reports/WorkReports.vue'),
} satisfies Screens
