import { dispatchApi } from '@/core/api/factory/work'
import { formatQuantity } from '@/core/format/quantity'
import { readDecimal, readTyped, readWhole } from '@/core/format/typedNumber'
import type { DispatchOrder, NewDispatchOrder } from '@/core/model/work/dispatch'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'

/** Form for a new order, either for one worker or for the first who accepts it. */
export const useNewOrder = () =>
  useFormSheet({
    name: 'work order',
    fields: () => ({
      product_id: null as number | null,
      product_name: '',
      target_quantity: '',
      unit_price: '',
      deadline: '',
      priority: 'normal' as 'normal' | 'urgent',
      assignee_id: null as number | null,
      remark: '',
    }),
    wrong: ({ product_id, target_quantity, unit_price }) => ({
      product_id: !product_id && '请选择产品',
      target_quantity: !((readDecimal(target_quantity) ?? 0) > 0) && '请输入数量',
      unit_price: Number.isNaN(readTyped(unit_price)) && '请输入有效的工价',
    }),
    body: ({ target_quantity, unit_price, deadline, remark, ...order }): NewDispatchOrder => ({
      ...order,
      target_quantity: readDecimal(target_quantity)!,
      unit_price: readTyped(unit_price),
      deadline: deadline || null,
      remark: remark.trim() || null,
    }),
    send: (body, options) =>
      dispatchApi.create(body, {
        ...options,
        summary: `${body.product_name} · ${formatQuantity(body.target_quantity)}`,
      }),
    done: '工单创建成功',
    failed: '创建失败，请重试',
  })

/** Form for changing the planned quantity of an order. */
export const usePlanChange = () =>
  useFormSheet({
    fields: (_order: DispatchOrder) => ({ target_quantity: '', reason: '' }),
    wrong: ({ target_quantity, reason }) => ({
      target_quantity: readWhole(target_quantity) <= 0 && '请填写有效的新计划数量',
      reason: !reason.trim() && '请填写调整原因（如客户改单）',
    }),
    body: ({ target_quantity, reason }) => ({
      target_quantity: readWhole(target_quantity),
      reason: reason.trim(),
    }),
    send: (body, options, { id }) => dispatchApi.adjustPlan(id, body, options),
    done: '计划已调整',
    failed: '调整失败，请重试',
  })

/**
 * Form for correcting the price of an order. The new price also applies to reported output whose wages aren't
 * approved yet.
 */
export const useOrderPrice = () =>
  useFormSheet({
    fields: ({ unit_price }: DispatchOrder) => ({ unit_price: String(Number(unit_price) || '') }),
    wrong: ({ unit_price }) => ({ unit_price: Number.isNaN(readTyped(unit_price)) && '请输入有效的工价' }),
    body: ({ unit_price }) => ({ unit_price: readTyped(unit_price) }),
    send: (body, options, { id }) => dispatchApi.changePrice(id, body, options),
    done: '工价已更正',
    failed: '更正失败，请重试',
  })

const reasonOf = ({ reason }: { reason: string }) => ({ reason: reason.trim() })

/** Form for closing an order before its planned quantity is reached. */
export const useShortClose = () =>
  useFormSheet({
    fields: (_order: DispatchOrder) => ({ reason: '' }),
    wrong: ({ reason }) => ({ reason: !reason.trim() && '请填写平账原因' }),
    body: reasonOf,
    send: (body, options, { id }) => dispatchApi.shortClose(id, body, options),
    done: '平账完成',
    failed: '平账失败，请重试',
  })

/**
 * Form for closing all open orders of the factory at the end of a month. It is opened with their number and
 * the total missing quantity.
 */
export const useMonthClose = () =>
  useFormSheet({
    fields: (_open: { count: number; missing: number }) => ({ reason: '' }),
    wrong: ({ reason }) => ({ reason: !reason.trim() && '请填写月结平账原因' }),
    body: reasonOf,
    send: (body, options) => dispatchApi.settleAll(body, options),
    saved: ({ message }) => toast.success(message || '月结平账完成'),
    failed: '月结平账失败，请重试',
  })
