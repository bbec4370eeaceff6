import type { StaffMember } from '@/core/model/people/staff'

/** Texts of the dialog that asks before a person's unsaved permissions are discarded. */
export const discardQuestion = ({ name }: StaffMember) => ({
  title: '还没有保存',
  message: `给「${name}」勾选的权限还没有保存，离开就丢掉了。`,
  confirm: '不保存，离开',
  cancel: '继续设置',
  danger: true,
})
