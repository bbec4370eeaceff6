import { coming, type Screens } from '@/shell/routing/screen'

export default {
  WorkerBorrowingApply: coming,
  WorkerAttendance: coming,
  SalaryCenter: () => import('./salary-center/SalaryCenter.vue'),
  OtherIncome: coming,
  BossSecondment: coming,
  BossExit: coming,
  BossAttendance: coming,
  Reputation: coming,
  ContractPage: coming,
  SalaryWizard: () => import('./salary-wizard/SalaryWizard.vue'),
  BossBorrowing: coming,
  BossLeave: coming,
  WorkReports: coming,
} satisfies Screens
