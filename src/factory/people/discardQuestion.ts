import type { StaffMember } from '@/core/model/people/staff'

/** Confirmation before unsaved permissions of a person are discarded. */
export const discardQuestion = ({ name }: StaffMember) => ({
  title: '还没有保存',
  message: `给「${name}」勾选的权限还没有保存，换人就丢掉了。`,
  confirm: '不保存，换人',
  cancel: '继续设置',
  danger: true,
})
