/*
 * Maps screen names to functions that import their Vue components. A component is requested only
 * when its function is called, so listing a screen here doesn't load it.
 */
import type { Screens } from '@/shell/routing/screen'

/**
 * `satisfies` checks the entries against `Screens` but keeps the exact names in the type.
 */
export default {
  IndependentHome: () => import('@/personal/records/home/Home.vue'),
  WorkPage: () => import('@/personal/records/work/WorkPage.vue'),
  IndependentRecords: () => import('@/personal/records/ledger/Records.vue'),
  FreemanRecord: () => import('@/personal/records/freeman/FreemanRecord.vue'),
  IndependentAttendance: () => import('@/personal/records/attendance/Attendance.vue'),
  IndependentPayments: () => import('@/personal/records/payments/Payments.vue'),
  IndependentProductManage: () => import('@/personal/records/products/ProductManage.vue'),
  IndependentWorkPlaceManage: () => import('@/personal/records/places/WorkPlaceManage.vue'),
  IndependentRecordRecycle: () => import('@/personal/records/recycle/RecordRecycle.vue'),
  TodayProduction: () => import('@/personal/records/production/TodayProduction.vue'),
  TodaySalary: () => import('@/personal/records/wages/TodaySalary.vue'),
  // The same component as `WorkPage`, reachable under a second name; changes to it affect both
  // screens.
  FactoryWork: () => import('@/personal/records/work/WorkPage.vue'),
} satisfies Screens
