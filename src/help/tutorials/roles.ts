/** Names of the roles that have a tutorial, by role code. */
export const TUTORIAL_ROLE_LABELS: Record<string, string> = {
  freelancer: '个人',
  boss: '工厂老板',
  worker: '工厂员工',
  warehouse: '仓库',
  finance: '财务',
  manager: '厂长',
  supplier: '供应商',
}

export const TUTORIAL_TITLES: Record<string, string> = {
  freelancer: '个人基础教学',
  boss: '工厂老板教学',
  worker: '工厂员工教学',
  warehouse: '仓库岗位教学',
  finance: '财务岗位教学',
  manager: '厂长岗位教学',
  supplier: '供应商教学',
}

export const SCOPE_TYPE_LABELS: Record<string, string> = {
  personal: '个人',
  factory: '当前工厂',
  supplier_relation: '合作工厂',
}
