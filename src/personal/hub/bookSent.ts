import { independentApi } from '@/core/api/independent'
import { monthOf } from '@/core/format/dates'
import { centsToYuan, formatMoney } from '@/core/format/money'
import type { SettlementSummary } from '@/core/model/independent'
import { confirmed } from '@/ui/forms/ask'
import { flushOutbox, isOpen, listOutboxItems } from '@/core/outbox/outbox'
import { toast } from '@/ui/overlays/toast'

/** What waits on this phone belongs to the book of now, and nobody could send it from inside a factory. */
export async function isBookSent(): Promise<boolean> {
  await flushOutbox()
  const isWaiting = (await listOutboxItems()).some(isOpen)
  if (isWaiting) toast.fail('还有记录没有上传，请等信号好了再进厂')
  return !isWaiting && knowsWhatStays()
}

/** The own book closes with the first day in a factory: whoever has one is told before, with what is still owed to him. */
async function knowsWhatStays(): Promise<boolean> {
  const { record_count = 0, open_months = [] } = await independentApi
    .getSettlementSummary({ month: monthOf() })
    .catch(() => ({}) as Partial<SettlementSummary>)
  const unpaid = open_months.reduce((sum, { unpaid_cents }) => sum + unpaid_cents, 0)
  if (!record_count && !unpaid) return true
  const owed = unpaid ? `您自己记的工钱还有 ${formatMoney(centsToYuan(unpaid))} 没收。\n` : ''
  return confirmed({
    title: '进厂前请知道',
    message: `${owed}进厂后首页换成工厂报工，您自己的记工和收款暂时打不开。\n记录都保留着：在「我的 → 导出数据」可以存一份，离开工厂后接着用。`,
    confirm: '知道了，继续',
    cancel: '先不进厂',
  })
}
