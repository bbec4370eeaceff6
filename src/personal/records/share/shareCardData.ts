import { todayIsoDate } from '@/core/format/dates'
import { formatYuanText } from '@/core/format/money'

const EMPTY = {
  userName: '工友',
  productName: '',
  quantity: '',
  /** In yuan. */
  amount: '0.00',
  date: '',
  unit: '个',
  workDays: '',
  monthAmount: '',
}

export type ShareCardData = typeof EMPTY & { displayText: string }

/** Data for the poster that users can share after saving a record. Missing values get defaults. */
export function buildShareCardData(report: Partial<typeof EMPTY>): ShareCardData {
  const card = { ...EMPTY, date: todayIsoDate(), ...report }
  const earned = `${formatYuanText(card.amount)}元`
  const displayText = card.productName
    ? `${card.productName} × ${card.quantity}${card.unit} = ${earned}`
    : `今日收入 ${earned}`
  return { ...card, displayText }
}
