import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const ADVANCE_STATES: StatusTable = {
  pending: ['待审批', 'warn'],
  approved: ['待扣款', 'info'],
  rejected: ['已驳回', 'bad'],
  deducted: ['已扣款', 'good'],
}

/** The same, told to whoever asked. */
export const OWN_ADVANCE_STATES: StatusTable = {
  ...ADVANCE_STATES,
  approved: ['已通过·待扣款', 'info'],
  deducted: ['已从工资扣除', 'good'],
  waiting: ['待同步', 'warn'],
}
