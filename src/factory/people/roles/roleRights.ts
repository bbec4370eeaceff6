import type { FactoryRole } from '@/core/model/people/staff'
import { RIGHTS, type RoleRight } from '@/core/model/people/rights'
import { keyLabel } from '@/factory/people/permissions/capabilities'

/** The form's checkboxes by section. Two of them may stand for the same right. */
export const SECTIONS: [title: string, rows: [label: string, right: RoleRight | 'member_mgmt'][]][] = [
  [
    '记工与考勤',
    [
      ['考勤打卡', 'attendance'],
      ['记工审批', 'attendance_approve'],
    ],
  ],
  [
    '工资与财务',
    [
      ['工资查看', 'salary_view'],
      ['查看所有工资', 'salary_all'],
      ['财务汇总', 'finance'],
    ],
  ],
  [
    '产量与库存',
    [
      ['产量上报', 'production'],
      ['产量查询', 'production'],
      ['库存查询', 'inventory'],
    ],
  ],
  [
    '报表与导出',
    [
      ['仪表盘', 'report'],
      ['导出表格文件', 'export'],
      ['导出文档文件', 'export'],
    ],
  ],
  [
    '人员管理',
    [
      ['查看花名册', 'member_view'],
      ['管理人员', 'member_mgmt'],
      ['角色管理', 'role_mgmt'],
    ],
  ],
  [
    '其他',
    [
      ['请假审批', 'leave_approve'],
      ['合同管理', 'contract'],
      ['设备管理', 'equipment'],
    ],
  ],
]

const rightLabel = (key: string) => (Object.hasOwn(RIGHTS, key) ? keyLabel(key) : key)

/** A role's rights; empty for old roles without a list, and without a role. */
export const rightsOf = (role?: Pick<FactoryRole, 'permissions'>): string[] =>
  Array.isArray(role?.permissions) ? role.permissions : []

const SHOWN = 4

/** A card's tags: the first few rights, and how many more there are. */
export const tagsOf = (permissions: string[]) => [
  ...permissions.slice(0, SHOWN).map(rightLabel),
  ...(permissions.length > SHOWN ? [`+${permissions.length - SHOWN}`] : []),
]
