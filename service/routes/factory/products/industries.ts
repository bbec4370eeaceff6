import type { Ask } from '../../../api'
import { anyKind } from '../../../database'
import { text } from '../../../fields'
import { refuse } from '../../../refusal'
import { rateUnitIdOf } from '../../../../src/core/format/units'
import {
  type IndustryTemplate,
  industryTemplates,
} from '../../../../src/factory/office/dashboard/industryTemplates'
import { NEW_PRODUCT } from './products'
import { audit, ownRows } from '../base/shared'

/** What a new factory of each industry keeps in stock: names, each with its unit. */
const MATERIALS: Record<string, string> = {
  furniture: '木板 张, 五金配件 套, 油漆 千克, 海绵 千克',
  clothing: '面料 米, 缝纫线 卷, 纽扣 个, 拉链 条',
  metal: '钢板 千克, 线材 千克, 包装盒 个',
  general: '原料 千克, 包装箱 个',
}

const listed = (list = '') =>
  list.split(', ').map((entry) => {
    const [name, unit] = entry.split(' ') as [string, string]
    return { name, unit }
  })

/** Adds the industry's products and materials; what the factory has already stays as it is. */
export function applyIndustry(ask: Ask) {
  ask.demand('product.manage')
  const id = text(ask.body.template_id)
  const industry = industryTemplates.find((each) => each.id === id) ?? refuse('请先选择一个行业')
  const add = (
    kind: 'product' | 'material',
    list: IndustryTemplate['products'],
    rest: (unit: string) => object,
  ) => {
    const known = new Set(ownRows(ask, kind).map(({ name }) => name))
    for (const { name, unit } of list)
      if (!known.has(name))
        ask.db.insert(anyKind(kind), { ...rest(unit), factory_id: ask.factoryId, name, unit })
  }
  add('product', industry.products, (unit) => ({ ...NEW_PRODUCT, unit_id: rateUnitIdOf(unit) }))
  add('material', listed(MATERIALS[id]), () => ({
    category: '',
    spec: '',
    safety_stock: 0,
    status: 'active',
  }))
  audit(ask, '产品', `套用「${industry.name}」模板`)
  return { template: industry.name }
}
