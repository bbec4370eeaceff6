import type { Position } from './positions'

/** A short description of each position's tasks. */
export const DUTIES: Record<Position, string> = {
  worker: '报工，看自己的产量和工资',
  leader: '代报本组员工，看本组产量汇总',
  supervisor: '看本车间生产和流转情况',
  manager: '管生产、采购、销售和全厂经营',
  director: '管生产和贸易，查看全厂报表',
  warehouse: '入库、出库、盘库',
  inspector: '标品质，登记次品和废品',
  finance: '单据、账款、报表导出，核对和发放工资',
  admin: '角色权限、人事和工厂设置',
  boss: '管理工厂的一切',
}
