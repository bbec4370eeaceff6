import type { Api } from '../../../api'
import { today } from '../../../clock'
import type { Row } from '../../../database'
import { sum } from '../../../fields'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { figures, own, ownRows, positive } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    quality_check: Fields
    quality_defect: Fields
  }
}

export function answerQuality(api: Api) {
  const withPassRate = (row: Row) => {
    const total = Number(row.total_qty)
    const passed = row.pass_qty == null ? undefined : Number(row.pass_qty)
    return {
      ...row,
      pass_rate: passed === undefined || !total ? null : Math.round((passed / total) * 1000) / 10,
    }
  }
  api.get('/quality/checks/:id', (ask) => {
    ask.demand('quality.read')
    const check = own(ask, 'quality_check', ask.id)
    return { check: withPassRate(check), defects: ownRows(ask, 'quality_defect', { check_id: check.id }) }
  })
  resource(api, '/quality/checks', 'quality_check', {
    read: ['quality.read'],
    write: ['quality.check.create', 'quality.result.submit'],
    filters: ['check_type', 'result'],
    searched: ['product_name', 'batch_no'],
    defaults: { check_type: 'in_process', result: 'pending' },
    view: () => withPassRate,
    check(fields, ask, before) {
      const product = own(ask, 'product', fields.product_id, '请选择产品')
      const total_qty = positive(fields.total_qty, '请填写检验数量')
      const found = figures(fields, 'pass_qty', 'defect_qty')
      if (sum(Object.values(found), Number) > total_qty) refuse('合格与不合格之和超过检验数量')
      const serial = String(ask.db.count('quality_check', { factory_id: ask.factoryId }) + 1).padStart(4, '0')
      const batch_no = before?.batch_no ?? `QC${today().replaceAll('-', '')}-${serial}`
      return { ...fields, ...found, product_name: product.name, total_qty, batch_no }
    },
  })
}
