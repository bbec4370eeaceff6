import type { EquipmentStatus } from '../../src/core/model/stock/equipment'
import { addDays, today } from '../clock'
import type { Chronicle } from './chronicle'

/** Name, model, number, age in years, price in yuan, state, days until the next maintenance. */
const MACHINES: [string, string, string, number, number, EquipmentStatus, number][] = [
  ['冲床 1 号', 'J23-40', 'CC-01', 4, 46_000, '正常', 41],
  ['冲床 2 号', 'J23-63', 'CC-02', 2, 68_000, '正常', -6],
  ['台式攻丝机', 'SWJ-12', 'GS-01', 3, 3_800, '维修', 12],
  ['自动包装机', 'DXD-80', 'BZ-01', 1, 32_500, '正常', 66],
  ['手动剪板机', 'Q01-1', 'JB-01', 9, 5_200, '报废', 0],
]

/** Machines with a repair. Those still in use can also be selected when tools are lent. */
export function seedMachines({ add, days }: Chronicle) {
  for (const [name, model, serial_no, years, price, status, due] of MACHINES) {
    const { id } = add('equipment', {
      name,
      model,
      serial_no,
      purchase_date: addDays(today(), -365 * years),
      purchase_price: price,
      salvage_value: price / 20,
      depreciation_years: 8,
      maintain_cycle_days: 90,
      next_maintain_date: due ? addDays(today(), due) : null,
      status,
      remark: '',
      photo: null,
    })
    if (status === '报废') continue
    add('tool_machine', { name, code: serial_no })
    if (status === '维修')
      add('maintenance', {
        equipment_id: id,
        fault_desc: '主轴异响，等轴承到货',
        maintainer: '马国华',
        cost: 180,
        result: '',
        maintain_date: days.at(-3)!,
      })
  }
}
