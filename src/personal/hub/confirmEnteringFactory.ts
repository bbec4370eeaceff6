import type { Router } from 'vue-router'
import { independentApi } from '@/core/api/independent'
import { monthOf } from '@/core/format/dates'
import { centsToYuan, formatMoney } from '@/core/format/money'
import type { SettlementSummary } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { reviewMembership } from '@/shell/routing/membership'
import { confirmed } from '@/ui/forms/ask'
import { flushOutbox, isUnfinished, listOutboxItems } from '@/core/outbox/outbox'
import { toast } from '@/ui/overlays/toast'

/** Texts for joining a factory and for founding one. */
const STEPS = {
  join: {
    action: '进厂',
    consequence: '进厂后首页换成工厂报工，您自己的记工和收款暂时打不开。',
    cancel: '先不进厂',
    exportHint: '记录都保留着：在「我的 → 导出数据」可以存一份，离开工厂后接着用。',
  },
  found: {
    action: '建厂',
    consequence: '建厂后这个账号只管工厂，您自己的记工和收款不能再打开。',
    cancel: '先不建厂',
    exportHint: '记录都保留着：在「我的 → 导出数据」可以存一份。想接着自己记工，请换一个手机号建厂。',
  },
}
type Step = keyof typeof STEPS

/**
 * Prepares for joining or founding a factory, where a person's own records can't be opened: uploads all
 * waiting entries, and asks for confirmation if there are own records. Returns false if the user declines, if
 * entries remain unsent, or if the person already belongs to a factory.
 */
export async function confirmEnteringFactory(router: Router, step: Step = 'join'): Promise<boolean> {
  const user = useUserStore()
  const { hasFactory: wasInFactory } = user
  await reviewMembership(router)
  if (user.hasFactory) {
    if (wasInFactory) toast.fail(`您已在「${user.factoryInfo?.name}」，一个账号只能在一个工厂里`)
    return false
  }
  await flushOutbox()
  const isWaiting = (await listOutboxItems()).some(isUnfinished)
  if (isWaiting) toast.fail(`还有记录没有上传，请等信号好了再${STEPS[step].action}`)
  return !isWaiting && confirmHidingRecords(step)
}

/** Asks for confirmation if the person has own records, since they can't be opened in a factory. */
async function confirmHidingRecords(step: Step): Promise<boolean> {
  const { record_count = 0, open_months = [] } = await independentApi
    .getSettlementSummary({ month: monthOf() })
    .catch(() => ({}) as Partial<SettlementSummary>)
  const unpaid = open_months.reduce((sum, { unpaid_cents }) => sum + unpaid_cents, 0)
  if (!record_count && !unpaid) return true
  const owed = unpaid ? `您自己记的工钱还有 ${formatMoney(centsToYuan(unpaid))} 没收。\n` : ''
  const { action, consequence, cancel, exportHint } = STEPS[step]
  return confirmed({
    title: `${action}前请知道`,
    message: `${owed}${consequence}\n${exportHint}`,
    confirm: '知道了，继续',
    cancel,
  })
}
