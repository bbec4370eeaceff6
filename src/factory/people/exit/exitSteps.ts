import type { ExitRecord, ExitType } from '@/core/model/people/staff'

/** Shown after rehiring people who have set their own password: they have to accept an invitation first. */
export const INVITATION_TEXT = '已发出邀请。请他在「我的 → 消息中心」点「确认加入」，之后恢复在职'

/** Name of the person who left, or "未命名员工". */
export const exitName = ({ worker_name, user_name }: Pick<ExitRecord, 'worker_name' | 'user_name'>) =>
  worker_name || user_name || '未命名员工'

/** The day as YYYY-MM-DD; empty if it is missing. */
export const exitDay = ({ date, exit_date }: Pick<ExitRecord, 'date' | 'exit_date'>) =>
  (date || exit_date || '').split('T')[0]!

/** Confirmation text that lists the consequences of a resignation or dismissal. */
export function exitSteps(type: ExitType, name: string): string {
  const isFired = type === 'fire'
  const steps = [
    `员工状态改为「${isFired ? '已开除' : '已离职'}」`,
    '从班组中移除',
    isFired ? '已打产量记录保留' : '未结产量记录冻结',
    '工资结算标记',
    '移除班组权限',
    isFired ? '结算账户' : '冻结账户',
    '记录操作日志',
    '通知工厂管理员',
  ]
  return [
    '以下操作将被执行（不可逆）：',
    ...steps.map((step, place) => `${place + 1}. ${step} ✓`),
    `将操作员工：${name}`,
  ].join('\n')
}
