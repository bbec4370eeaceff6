import { coming, type Screens } from '@/shell/routing/screen'

export default {
  WorkerBorrowingApply: () => import('@/factory/payroll/worker-borrowing/WorkerBorrowingApply.vue'),
  WorkerAttendance: coming,
  SalaryCenter: () => import('./salary-center/SalaryCenter.vue'),
  OtherIncome: coming,
  BossSecondment: coming,
  BossExit: coming,
  BossAttendance: coming,
  Reputation: coming,
  ContractPage: () => import('./contracts/ContractPage.vue'),
  SalaryWizard: () => import('./salary-wizard/SalaryWizard.vue'),
  BossBorrowing: () => import('@/factory/payroll/borrowing/BossBorrowing.vue'),
  BossLeave: coming,
  WorkReports: coming,
} satisfies Screens
