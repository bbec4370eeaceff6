import { computed, reactive } from 'vue'
import { shortDayText, todayIsoDate } from '@/core/format/dates'
import { formatMoney } from '@/core/format/money'
import type { DataChangedType } from '@/core/events'
import type { WriteOptions } from '@/core/http/client'
import type { Rows } from '@/core/api/types'
import type { FormerPay, FormerPayQuery, FormerPayReplacement, PayRuleKind } from '@/core/model/pay/wages'
import { useSubmit } from '../forms/useSubmit'
import { useWriteKey } from '../forms/useWriteKey'
import { useRows } from '../lists/useLatest'
import { toast } from '../overlays/toast'

/** The first and last day as text, with the year unless both are in the current one. */
function daysText({ from, until }: FormerPay) {
  const thisYear = todayIsoDate().slice(0, 4)
  const showsYear = [from, until].some((day) => !day.startsWith(thisYear))
  const textOf = (day: string) => (showsYear ? `${day.slice(0, 4)}年` : '') + shortDayText(day)
  return [...new Set([from, until])].map(textOf).join('～')
}

const ofWhat = (what: string) => what && `的${/^\d/.test(what) ? ' ' : ''}${what}`

function actionText({ now, difference }: FormerPay) {
  const change = Number(difference)
  return `改为${/^[¥\d]/.test(now) ? ' ' : ''}${now}（${change < 0 ? '少' : '补'} ${formatMoney(Math.abs(change))}）`
}

interface Source {
  of: PayRuleKind
  /** When data of these types has changed, the lines are loaded again. */
  shows: DataChangedType[]
  /** The person or price to check; undefined if there is nothing to check yet. */
  query: () => FormerPayQuery | undefined
  load: (query: FormerPayQuery & { of: PayRuleKind }) => Promise<Rows<FormerPay>>
  send: (body: FormerPayReplacement, options: WriteOptions) => Promise<unknown>
  /** Adds details that the page itself doesn't show. */
  about?: (row: FormerPay) => string
}

/**
 * Loads the work that is still calculated with former terms, after a price or wage has changed. Returns a
 * line for each price or wage; its `replace` applies the new terms to that work, without a question.
 */
export function useFormerPay({ of, shows, query, load, send, about = () => '' }: Source) {
  const { busy, submit } = useSubmit()
  const key = useWriteKey()
  const rows = useRows(() => query() && { of, ...query() }, load, shows)
  const replace = (body: FormerPayReplacement) =>
    submit({ body: () => body, key, send, saved: () => toast.success('已更正'), failed: '更正失败' })
  const lines = computed(() =>
    (rows.data ?? []).map((row) => {
      const { key: name, now, what, was, user_id, user_name, product_id, tier_id } = row
      return {
        key: name,
        product_id,
        user_id,
        user_name,
        text: `${about(row)}${daysText(row)}${ofWhat(what)}仍按${was.startsWith('¥') ? ' ' : ''}${was}`,
        action: actionText(row),
        replace: () => replace({ of, key: name, now, user_id, product_id, tier_id }),
      }
    }),
  )
  return reactive({ lines, busy })
}
/** The result of `useFormerPay`, or only its lines for one row of the page. */
export type FormerPayLines = ReturnType<typeof useFormerPay>
