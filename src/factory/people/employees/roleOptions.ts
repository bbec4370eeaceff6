import type { RolePack } from '@/core/model/people/staff'
import type { Option } from '@/ui/fields/PickerField.vue'
import { roleLabel } from './staffWords'

/** What each position is there for, in the order in which a factory fills them. */
const DUTIES: Record<string, string> = {
  worker: '报工，看自己的产量和工资',
  leader: '代报本组员工，看本组产量汇总',
  supervisor: '看本车间生产和流转情况',
  manager: '管生产、采购、销售和全厂经营',
  warehouse: '入库、出库、盘库',
  inspector: '标品质，登记次品和废品',
  finance: '单据、账款、报表导出，工资只读',
  admin: '角色权限、人事和工厂设置',
}
const ORDER = Object.keys(DUTIES)
const placeOf = ({ value }: Option<string>) => (ORDER.includes(value) ? ORDER.indexOf(value) : ORDER.length)

const USUAL = ORDER.map((value): Option<string> => ({
  value,
  title: roleLabel(value),
  subtitle: DUTIES[value],
}))

/** As what somebody can be taken on: the factory's position packs, or the usual positions where it has none. */
export function roleOptionsOf(packs: RolePack[]): Option<string>[] {
  const options = packs.flatMap(({ pack, name, desc = '', factory_roles: [value] = [] }): Option<string>[] =>
    pack === 'boss' || !value
      ? []
      : [{ value, title: name || roleLabel(value), subtitle: DUTIES[pack] ?? desc }],
  )
  return options.length ? options.sort((a, b) => placeOf(a) - placeOf(b)) : USUAL
}
