/*
 * Fills a factory with starter products and materials for a chosen industry. applyIndustry checks
 * the right and the chosen id, then runs one local function for the products and again for the
 * materials. That function splits the template's text into names with units and inserts those
 * whose name is still missing, so a second run adds nothing while the names are unchanged.
 */
import type { Ask } from '../../api'
import { text } from '../../fields'
import { refuse } from '../../refusal'
import { rateUnitIdOf } from '../../../src/factory/products/units'
import { NEW_PRODUCT } from './products'
import { audit, ownRows } from './shared'

interface Industry {
  name: string
  products: string
  materials: string
}

/** What a new factory of each industry begins with: names, each with its unit. */
const INDUSTRIES: Record<string, Industry> = {
  furniture: {
    name: '家具工厂',
    products: '实木餐桌 张, 办公椅 把, 书柜 个, 沙发 套',
    materials: '木板 张, 五金配件 套, 油漆 千克, 海绵 千克',
  },
  clothing: {
    name: '服装工厂',
    products: 'T恤 件, 衬衫 件, 工装裤 条, 外套 件',
    materials: '面料 米, 缝纫线 卷, 纽扣 个, 拉链 条',
  },
  metal: {
    name: '五金工厂',
    products: '螺丝 千个, 合页 百个, 角码 百个',
    materials: '钢板 千克, 线材 千克, 包装盒 个',
  },
  general: {
    name: '通用工厂',
    products: '产品A 个, 产品B 个, 产品C 个',
    materials: '原料 千克, 包装箱 个',
  },
}

/**
 * '面料 米, 拉链 条' becomes [['面料', '米'], ['拉链', '条']]. The cast holds only while each entry has
 * exactly one space and entries are separated by a comma and a space.
 */
const namesIn = (list: string) => list.split(', ').map((entry) => entry.split(' ') as [string, string])

/** Adds the industry's products and materials; what the factory has already stays as it is. */
export function applyIndustry(ask: Ask) {
  ask.demand('product.manage')
  const id = text(ask.body.template_id)
  const industry = (Object.hasOwn(INDUSTRIES, id) && INDUSTRIES[id]) || refuse('请先选择一个行业')
  const add = (kind: string, list: string, rest: (unit: string) => object) => {
    // Only names are compared, so a 钢板 that the factory keeps in another unit isn't added again.
    const known = new Set(ownRows(ask, kind).map(({ name }) => name))
    for (const [name, unit] of namesIn(list))
      if (!known.has(name)) ask.db.insert(kind, { ...rest(unit), factory_id: ask.factoryId, name, unit })
  }
  add('product', industry.products, (unit) => ({ ...NEW_PRODUCT, unit_id: rateUnitIdOf(unit) }))
  add('material', industry.materials, () => ({ category: '', spec: '', safety_stock: 0, status: 'active' }))
  audit(ask, '产品', `套用「${industry.name}」模板`)
  return { template: industry.name }
}
