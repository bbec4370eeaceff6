import type { Api, ApiRequest } from '../../../api'
import { text } from '../../../fields'
import { refuse } from '../../../refusal'
import { rateUnitIdOf } from '../../../../src/core/format/units'
import { type IndustryTemplate, industryTemplates } from '../../../../src/core/model/office/industryTemplates'
import { NEW_PRODUCT } from './products'
import { audit, ownRows } from '../base/shared'
import { NEW_MATERIAL } from '../stock/materials'

/** Materials of a new factory by industry, each with its unit. */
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

/**
 * Adds a production template for each product, with one unit of the first material. It isn't the product's
 * recipe, so reports don't take this guessed quantity from stock.
 */
function addRecipes(request: ApiRequest, { id, products }: IndustryTemplate) {
  const [first] = listed(MATERIALS[id])
  const material = ownRows(request, 'material').find(({ name }) => name === first?.name)
  const known = new Set(
    ownRows(request, 'bom_template').flatMap(({ items }) => items.map((line) => line.product_id)),
  )
  for (const { name } of products) {
    const product = ownRows(request, 'product').find((each) => each.name === name)
    if (!product || !material || known.has(product.id)) continue
    request.db.insert('bom_template', {
      factory_id: request.factoryId,
      name: `${name}配方`,
      type: 'standard',
      bom_mode: 'assembly',
      status: 'active',
      description: '行业模板的基础配方，请按实际用量修改',
      material_id: material.id,
      material_quantity: 1,
      unit: material.unit,
      items: [
        {
          product_id: product.id,
          product_name: name,
          output_quantity: 1,
          split_ratio: 0,
          unit: product.unit,
        },
      ],
    })
  }
}

/**
 * Adds the products, materials and production templates of the requested industry. Keeps what the factory
 * already has.
 */
function applyIndustry(request: ApiRequest) {
  const id = text(request.body.template_id)
  const industry = industryTemplates.find((each) => each.id === id) ?? refuse('请先选择一个行业')
  const { db, factoryId: factory_id } = request
  const missing = (kind: 'product' | 'material', list: IndustryTemplate['products']) => {
    const known = new Set(ownRows(request, kind).map(({ name }) => name))
    return list.filter(({ name }) => !known.has(name))
  }
  for (const { name, unit } of missing('product', industry.products))
    db.insert('product', { ...NEW_PRODUCT, factory_id, name, unit, unit_id: rateUnitIdOf(unit) })
  for (const { name, unit } of missing('material', listed(MATERIALS[id])))
    db.insert('material', { ...NEW_MATERIAL, factory_id, name, unit })
  addRecipes(request, industry)
  audit(request, '产品', `套用「${industry.name}」模板`)
  return { template: industry.name }
}

/** Endpoint that applies an industry template to the factory. */
export const addIndustryRoutes = (api: Api) => api.post('/apply-template', applyIndustry)
