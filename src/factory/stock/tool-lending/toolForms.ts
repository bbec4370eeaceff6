import type { NewHandOut } from '@/core/model/stock/tools'
import { factoryApi } from '@/core/api/factory'
import { formatDateTime } from '@/core/format/dates'
import { readDecimal } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'

/** Input for lending tools or handing them out. */
interface HandOut {
  product_id: number | null
  warehouse_id: number | null
  /** The borrower or recipient. */
  taker: string
  user_name: string
  machine_id: number | null
  quantity: string
  time: string
  expected_return: string
}

export const emptyHandOut = (): HandOut => ({
  product_id: null,
  warehouse_id: null,
  taker: '',
  user_name: '',
  machine_id: null,
  quantity: '',
  time: '',
  expected_return: '',
})

/** Texts, field names and request for both kinds: tools on loan, and tools handed out for good. */
export const HAND_OUTS = {
  loan: {
    title: '借出登记',
    action: '确认借出',
    verb: '借出',
    taker: '借用人',
    time: '借出时间',
    done: '借出登记成功',
    failed: '借出失败',
    keyPrefix: 'web-loan:',
    names: { taker: 'borrower', time: 'loan_time' },
    send: factoryApi.toolLoanCreate,
  },
  issue: {
    title: '领用登记（一次性出库）',
    action: '确认领用',
    verb: '领用',
    taker: '领用人',
    time: '领用时间',
    done: '领用登记成功',
    failed: '领用失败',
    keyPrefix: 'web-issue:',
    names: { taker: 'recipient', time: 'issue_time' },
    send: factoryApi.toolIssueCreate,
  },
} as const
export type HandOutKind = keyof typeof HAND_OUTS

/** Errors by field. Only the recipient and the quantity are required. */
export function wrongInHandOut({ taker, quantity }: HandOut, kind: HandOutKind) {
  const missing = `${HAND_OUTS[kind].taker}和数量必填`
  return { taker: !taker.trim() && missing, quantity: !readDecimal(quantity) && missing }
}

/** Request for lending tools or handing them out; the two have different field names. */
export function handOutBody(fields: HandOut, kind: HandOutKind): NewHandOut {
  const { names } = HAND_OUTS[kind]
  return {
    product_id: Number(fields.product_id),
    warehouse_id: Number(fields.warehouse_id),
    [names.taker]: fields.taker.trim(),
    user_name: fields.user_name.trim() || undefined,
    machine_id: fields.machine_id ?? undefined,
    quantity: readDecimal(fields.quantity),
    [names.time]: fields.time.trim(),
    expected_return: (kind === 'loan' && fields.expected_return) || undefined,
  }
}

/**
 * Adds the idempotency key to an entry, and the time of the first attempt if none was entered. That time is
 * part of the key, so a retry sends exactly the same entry.
 */
export function toolEntry<Entry extends object>(
  body: Entry,
  { idempotencyKey = '' }: WriteOptions,
  time?: keyof Entry,
): Entry & { idempotency_key: string } {
  const moment = time && !body[time] && { [time]: momentOfKey(idempotencyKey) }
  return { ...body, ...moment, idempotency_key: idempotencyKey }
}

function momentOfKey(key: string) {
  const moment = new Date(Number(/:(\d+)-/.exec(key)?.[1]))
  return `${formatDateTime(moment)}:${String(moment.getSeconds()).padStart(2, '0')}`
}
