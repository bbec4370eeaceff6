/*
 * Builds the notice shown after a tutorial step, from a table with one function per step key.
 * `readBackStepResult` looks the key up and runs its function, which in most cases fetches rows
 * through `tutorialApi`, takes the first and formats it as text. Errors are not caught here, so
 * the caller has to handle both failed requests and missing records.
 */
import { tutorialApi } from '@/core/api/tutorials'
import type { Rows } from '@/core/api/types'
import { formatYuanText } from '@/core/format/money'
import { readList } from '@/core/http/readList'
import type { AmountYuan } from '@/core/model/independent'

/** The result of a completed step, as shown to the user. */
export interface ResultNotice {
  title: string
  detail: string
}

interface SavedRow {
  product_name?: string | null
  quantity?: number
  unit?: string
  amount?: AmountYuan
}

/**
 * Takes the first row, so it relies on the service to list the newest first. For an empty list it
 * throws `missing`, which is the text meant for the user.
 */
const newestOf = (response: Rows<SavedRow> | null, missing: string) => {
  const [newest] = readList<SavedRow>(response)
  if (!newest) throw new Error(missing)
  return newest
}

/**
 * A quantity of 12 with the unit "件" gives "12件"; a row with neither gives "0".
 */
const quantityText = ({ quantity, unit }: SavedRow) => `${quantity ?? 0}${unit ?? ''}`
/**
 * `||` also replaces an empty product name, whereas `??` keeps an amount of 0.
 */
const workText = (row: SavedRow, nameless: string) =>
  `${row.product_name || nameless} ${quantityText(row)}，金额 ${formatYuanText(row.amount ?? 0)}`

const READ_BACKS: Record<string, (customerName?: string) => Promise<ResultNotice>> = {
  'open-personal-record': async () => {
    const row = newestOf(await tutorialApi.newestPersonalRecord(), '个人记录已通过校验，但暂未读回记录结果')
    return { title: '个人记工结果已读回', detail: workText(row, '工作记录') }
  },
  'submit-work-record': async () => {
    const row = newestOf(await tutorialApi.newestFactoryRecord(), '报工已通过校验，但暂未读回生产结果')
    return { title: '员工报工结果已读回', detail: workText(row, '生产记录') }
  },
  'record-delivery': async (customerName = '这位客户') => ({
    title: `已记到「${customerName}」的货款里`,
    detail: `这是真实的送货，「${customerName}」欠您这笔货款。以后在“供货货款”里看和收。`,
  }),
  'review-production-results': async () => {
    // The requests run at the same time, and if either fails there is no notice.
    const [records, salaries] = await Promise.all([
      tutorialApi.newestFactoryRecord(),
      tutorialApi.salaryRows(),
    ])
    const row = newestOf(records, '生产结果未读回')
    // Unlike a missing record, a missing salary list is no error and counts as 0.
    const count = Array.isArray(salaries) ? salaries.length : 0
    return { title: '生产和工资结果已读回', detail: `最新报工 ${quantityText(row)}，工资报表 ${count} 条` }
  },
  'review-management-reports': async () => {
    const summary: unknown = await tutorialApi.summary()
    if (!summary || typeof summary !== 'object') throw new Error('经营报表未读回')
    return { title: '经营报表已读回', detail: '当前工厂报表接口返回成功，教程闭环结果已保存。' }
  },
}

/**
 * The result of a completed step; undefined for steps that show none. Except for a delivery, it is read from
 * the service, and a missing record throws an error.
 */
export const readBackStepResult = async (step: string, customerName?: string) =>
  Object.hasOwn(READ_BACKS, step) ? READ_BACKS[step]!(customerName) : undefined
