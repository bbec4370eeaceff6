/*
 * Connects the report form with the price lookup, the submission and the offer to share. Choosing
 * a product in the open form loads its price, which goes into the request body. After a successful
 * report, `saved` informs the worker, remembers the product and may offer a poster. Showing the
 * poster then loads the day's total.
 */
import { computed, reactive } from 'vue'
import { formatQuantity } from '@/core/format/quantity'
import { factoryApi } from '@/core/api/factory'
import { nowLocalInputValue } from '@/core/format/dates'
import { formatAmount2 } from '@/core/format/money'
import { isDegraded } from '@/core/http/degraded'
import type { NewProductionRecord, ProductionRecord } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { useFactoryStore } from '@/core/stores/factory'
import { useUserStore } from '@/core/stores/user'
import { buildShareCardData } from '@/personal/records/share/shareCardData'
import { useShareOffer } from '@/personal/records/share/useShareOffer'
import { vibrate } from '@/platform/hosts/useNative'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useLatest } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { confirmPastDay } from '../confirmPastDay'
import { reportOf, type ReportEntry, workDateOf, wrongInReport } from './quickReport'
import { rememberReported } from './recentProducts'

/** Initial values from a link or a scanned label. */
interface Start {
  product: FactoryProduct
  quantity?: string
}

/** Form for a worker's own output. After a report that earned a piece wage, it offers to share the result. */
export function useQuickReport() {
  const factory = useFactoryStore()
  const user = useUserStore()

  const form = useFormSheet({
    name: 'output',
    // `workTime` is set here and not on submission, so a form left open past midnight still
    // reports for the day on which it was opened.
    fields: (start?: Start): ReportEntry => ({
      product: start?.product,
      quantity: start?.quantity ?? '',
      gross: '',
      tare: '',
      workTime: nowLocalInputValue(),
    }),
    wrong: wrongInReport,
    confirm: (entry) => confirmPastDay(workDateOf(entry)),
    // `price` is declared further down, so this callback must not run before the setup has
    // finished. While the price is still loading, `price.data` is empty and the body carries a
    // price of 0.
    body: (entry): NewProductionRecord =>
      reportOf(entry, price.data, factory.isEnabled('quality_enabled') ? 'good' : undefined),
    send: (body, options) => {
      // `net_weight` is set only for weighed products, whose quantity is in kilograms. With
      // `body.unit`, 8.2 kg of a product sold by the ton would read as 8.2 tons.
      const unit = body.net_weight === undefined ? body.unit : '千克'
      return factoryApi.submitRecord(body, {
        ...options,
        summary: `${body.product_name} · ${formatQuantity(body.quantity)}${unit}`,
      })
    },
    saved,
    failed: '报工失败',
  })
  /** The worker's current price for the chosen product. */
  const price = useLatest(
    () => (form.isOpen ? form.fields.product?.id : undefined),
    (product_id) => factoryApi.pricePreview({ product_id }),
  )

  const share = useShareOffer({
    question: {
      title: '报工成功 ✅',
      message: '要不要炫耀一下？',
      confirm: '炫耀一下 🎉',
      cancel: '不了',
    },
    pause: 1500,
    isBusy: () => form.isOpen,
  })

  /** Today's total for the poster, not only the amount of this report. */
  const today = useLatest(
    () => share.showsPoster || undefined,
    () => factoryApi.recordsToday(),
  )
  const poster = computed(() => {
    // The poster waits until the total has either arrived or failed. After a failure or a degraded
    // answer it appears with an empty amount instead of a doubtful one.
    if (!share.poster || (!today.data && !today.error)) return undefined
    const isKnown = today.data && !today.error && !isDegraded(today.data)
    return { ...share.poster, amount: isKnown ? formatAmount2(today.data!.total_amount) : '' }
  })

  function saved(record: ProductionRecord, sent: NewProductionRecord) {
    toast.success(sent.is_retroactive ? `已补记 ${sent.work_date}，老板可查看` : '✅ 报工成功！')
    rememberReported(sent.product_id!)
    void vibrate(30)
    // Values from the service take precedence over those sent, because the amount sent is only an
    // estimate, or 0 if no price was loaded.
    const { quantity, unit, amount } = { ...sent, ...record }
    // Time wages have no amount for a single report, so there is nothing to share.
    if (!(Number(amount) > 0)) return
    share.offer(
      buildShareCardData({
        userName: user.userInfo?.name ?? '',
        productName: sent.product_name ?? '产品',
        quantity: String(quantity),
        unit,
        amount: formatAmount2(amount),
        date: sent.work_date,
      }),
    )
  }

  // `reactive` unwraps the computed `poster`, so users of the result read it without `.value`.
  return reactive({ form, price, share, poster })
}
export type QuickReport = ReturnType<typeof useQuickReport>
