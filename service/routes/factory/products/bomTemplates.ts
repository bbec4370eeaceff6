/*
 * Keeps production templates and runs them: a run takes the material from stock, spreads its value
 * over the products and adds those to stock. Templates are checked when saved, and their
 * quantities, given for one batch, are multiplied and converted to stock units when a run is
 * booked. Names are stored with the lines, but the view prefers the current ones. A batch row is
 * written before the stock moves so that these can refer to it. The last function offers a
 * template to the estimates as plain inputs and outputs.
 */
import Decimal from 'decimal.js'
import type {
  BomTemplate as BomTemplateResponse,
  BomTemplateFields,
  NewProductionBatch,
  ProductionBatch as BatchResponse,
} from '../../../../src/core/model/products/recipes'
import type { Api, ApiRequest } from '../../../api'
import { today } from '../../../clock'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { requestedDay, listOf, mentions, number, sum, text, allowedWord } from '../../../fields'
import { refuse } from '../../../refusal'
import { needStockUnit } from '../base/measures'
import { ownProduct } from '../base/products'
import { outputWarehouseOf, takeFromStock } from './recipes'
import { audit, byId, notNegative, ownRow, ownRows, positive } from '../base/shared'
import { costOf, itemOf, moveStock, type Material } from '../stock/stock'

declare module '../../../database' {
  interface Kinds {
    bom_template: StoredForm<BomTemplateFields, BomTemplate>
    production_batch: StoredForm<NewProductionBatch & BatchResponse, ProductionBatch>
  }
}

type TemplateLine = StoredForm<
  BomTemplateFields['items'][number],
  {
    product_id: number
    product_name: string
    output_quantity: number
    /**
     * A weight relative to the other lines; the ratios need not add up to 1 or 100.
     */
    split_ratio: number
    unit: string | null
  }
>

/** Inputs and outputs of one production batch. Independent of the product's own recipe. */
export type BomTemplate = {
  name: string
  type: BomTemplateResponse['type']
  bom_mode: BomTemplateResponse['bom_mode']
  status: BomTemplateResponse['status']
  description: string | null
  material_id: number | null
  material_quantity: number
  unit: string
  items: TemplateLine[]
}

/** A production run of one or more batches of a template. */
type ProductionBatch = {
  batch_no: string
  bom_id: number
  /**
   * Copied at the time of the run, so it outlasts a renaming or deletion of the template.
   */
  bom_name: string
  /**
   * Number of batches, not of products made.
   */
  quantity: number
  production_date: string
  total_items: number
}

function templateFields(request: ApiRequest, body: Fields): Omit<BomTemplate, 'status'> {
  const name = text(body.name, 'title') || refuse('请填写配方名称')
  const items = listOf(body.items).map((line): TemplateLine => {
    const product = ownProduct(request, line.product_id)
    const output_quantity = positive(line.output_quantity, '请填写产出数量')
    // The result is dropped; the call is there to refuse, on saving already, what would otherwise
    // be refused when a run books stock.
    needStockUnit(product, output_quantity, text(line.unit, 'word'))
    return {
      product_id: product.id,
      product_name: product.name,
      output_quantity,
      split_ratio: notNegative(line.split_ratio, '请填写有效比例'),
      unit: text(line.unit, 'word') || null,
    }
  })
  if (!items.length) refuse('请至少添加一项产出明细并填写产品与数量')
  const material = body.material_id ? itemOf(request, body.material_id) : undefined
  const unit = text(body.unit, 'word') || material?.unit || '个'
  // A quantity of 0 is allowed and makes a template that takes nothing from stock.
  const material_quantity = notNegative(body.material_quantity, '请填写有效消耗数量')
  if (material) needStockUnit(material, material_quantity, unit)
  return {
    name,
    type: allowedWord(body.type, 'standard', 'custom', 'rework'),
    bom_mode: allowedWord(body.bom_mode, 'assembly', 'split'),
    description: text(body.description, 'note') || null,
    material_id: material?.id ?? null,
    material_quantity,
    unit,
    items,
  }
}

/** Returns a function that adds the current names of materials and products to a template. */
function templateView(request: ApiRequest) {
  // Materials and products share one map, which relies on their ids not overlapping; produce
  // likewise passes a product's id to moveStock as material_id.
  const items = byId([...ownRows(request, 'material'), ...ownRows(request, 'product')])
  return (template: Row<BomTemplate>) => {
    // The name stored with the line serves only when the product is not found among the current
    // rows.
    const lines = template.items.map((line) => ({
      ...line,
      product_name: items.get(line.product_id)?.name ?? line.product_name,
    }))
    return {
      ...template,
      material_name: items.get(template.material_id ?? 0)?.name ?? null,
      product_name: lines.map(({ product_name }) => product_name).join('、'),
      items: lines,
    } satisfies AllFields<BomTemplateFields & Omit<BomTemplateResponse, 'items'>>
  }
}

/**
 * Produces batches of a template: takes the material from stock and adds the products. If anything is
 * missing, nothing changes.
 */
function produce(request: ApiRequest) {
  const { body, db, factoryId } = request
  const template = ownRow(request, 'bom_template', body.bom_id, '配方不存在')
  if (template.status !== 'active') refuse('配方已停用')
  const batches = positive(body.quantity, '请输入有效数量')
  const production_date = requestedDay(body.production_date)
  if (production_date > today()) refuse('生产日期不能晚于今天')
  // The number counts the batches of the same production day, not of the day of entry: with two
  // already there, the next one ends in -003.
  const count = ownRows(request, 'production_batch', { production_date }).length + 1
  const batch_no = `PB${production_date.replaceAll('-', '')}-${String(count).padStart(3, '0')}`
  const batch = db.insert('production_batch', {
    factory_id: factoryId,
    batch_no,
    bom_id: template.id,
    bom_name: template.name,
    quantity: batches,
    production_date,
    total_items: template.items.length,
  })
  // Decimal multiplies before the conversion: 0.1 times 3 is exactly 0.3, where plain numbers give
  // 0.30000000000000004.
  const inStockUnit = (item: Row<Material>, quantity: number, unit: string) =>
    needStockUnit(item, new Decimal(quantity).times(batches), unit)

  /**
   * Value of the material used. It is divided among the products by the template's ratios, or else by
   * quantity.
   */
  let materialValue = 0
  // Ratios of 3 and 1 give shares of 0.75 and 0.25. If all ratios are 0, outputs of 6 and 2 are
  // shared the same way, and a division by 0 is avoided. As soon as one line has a ratio, a line
  // with 0 bears no cost.
  const shareOf = ({ split_ratio, output_quantity }: TemplateLine) => {
    const ratios = sum(template.items, (line) => line.split_ratio)
    return ratios
      ? split_ratio / ratios
      : output_quantity / sum(template.items, (line) => line.output_quantity)
  }
  // Without a material, or with a quantity of 0, the value stays 0 and the products enter stock at
  // no cost.
  if (template.material_id && template.material_quantity) {
    const material = itemOf(request, template.material_id)
    const needed = inStockUnit(material, template.material_quantity, template.unit)
    materialValue = needed * costOf(request, material)
    // A shortage shows up only here, after the batch row was inserted, so the promise that nothing
    // changes depends on the refused request's writes being dropped.
    const missing = takeFromStock(request, material, needed, { ref_id: batch.id, remark: batch_no })
    if (missing) refuse(`${material.name}库存不足，还差 ${missing}${material.unit}`)
  }
  for (const line of template.items) {
    const product = ownProduct(request, line.product_id)
    const quantity = inStockUnit(product, line.output_quantity, line.unit ?? product.unit)
    // Value and quantity both cover all batches. With a value of 120 and a share of 0.75, 30
    // pieces carry 90, or 3 each.
    moveStock(request, {
      warehouse_id: outputWarehouseOf(request, product),
      material_id: product.id,
      quantity,
      unit_cost: (materialValue * shareOf(line)) / quantity,
      change_type: 'product_in',
      ref_id: batch.id,
      remark: batch_no,
      batch_no,
      production_date,
    })
  }
  audit(request, '生产', `批量生产「${template.name}」${batches} 批，批次号 ${batch_no}`)
  return batch
}

/** Endpoints for production templates, and for producing batches of them. */
export function addBomTemplateRoutes(api: Api) {
  const path = '/bom/templates'
  api.get(path, (request) => {
    const list = ownRows(request, 'bom_template')
      .map(templateView(request))
      .filter(({ name, product_name }) => mentions(request.query.keyword, name, product_name))
    return { list: list.reverse(), total: list.length }
  })
  api.post(path, (request) => {
    const fields = templateFields(request, request.body)
    audit(request, '配方', `新增配方「${fields.name}」`)
    const template = { factory_id: request.factoryId, ...fields, status: 'active' as const }
    return templateView(request)(request.db.insert('bom_template', template))
  })
  api.put(`${path}/:id`, (request) => {
    const template = ownRow(request, 'bom_template', request.id, '配方不存在')
    request.needUnchanged(templateView(request)(template))
    const { status } = request.body
    // A request with a status changes nothing else. Without one, the body is laid over the stored
    // template, so fields left out keep their values, and the result is checked in full.
    const changes =
      status === undefined
        ? templateFields(request, { ...template, ...request.body })
        : { status: allowedWord(status, 'active', 'inactive') }
    audit(request, '配方', `修改配方「${template.name}」`)
    return templateView(request)(request.db.change('bom_template', template.id, changes))
  })
  api.delete(`${path}/:id`, (request) => {
    const template = ownRow(request, 'bom_template', request.id, '配方不存在')
    request.needUnchangedForDeletion(template, templateView(request)(template))
    const { id, name } = template
    // Unlike a product, a template is really removed; batches already produced stay as they are.
    request.db.remove('bom_template', id)
    audit(request, '配方', `删除配方「${name}」`)
    return { id }
  })
  api.post('/factory/production/batch', produce)
}

/** Returns a template in the recipe format of estimates. Refuses templates that consume no material. */
export function templateRecipe(request: ApiRequest, id: unknown) {
  const template = ownRow(request, 'bom_template', id, '没有这个编号的配方模板')
  const { material_id, material_name, material_quantity, unit, items } = templateView(request)(template)
  if (!material_id || !number(material_quantity)) refuse('该模板没有消耗料，不能按投料量预估')
  // The quantities are those of one batch. A line without a unit of its own gets that of its
  // product.
  return {
    inputs: [{ name: material_name ?? '', material_id, quantity: material_quantity, unit }],
    outputs: items.map((line) => ({
      kind: 'main' as const,
      name: line.product_name,
      product_id: line.product_id,
      quantity: line.output_quantity,
      unit: line.unit ?? ownProduct(request, line.product_id).unit,
    })),
  }
}
