import { listMomentText } from '../../format/dates'
import { formatQuantity } from '../../format/quantity'
import type { ProductionRecord } from './production'

type Reported = Pick<ProductionRecord, 'created_at' | 'product_name' | 'quantity' | 'unit'>

/** Says who has reported which output for the whole team, and when: 王芳在 1月5日 08:05 已为全组报过「轴套」，每人100件 */
export const groupReportText = (name = '管理人员', { created_at, product_name, quantity, unit }: Reported) =>
  `${name}在 ${listMomentText(created_at)} 已为全组报过「${product_name}」，每人${formatQuantity(quantity)}${unit}`
