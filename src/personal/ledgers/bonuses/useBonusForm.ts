import { independentApi } from '@/core/api/independent'
import { monthOf, yearAndMonth } from '@/core/format/dates'
import { centsToYuan } from '@/core/format/money'
import { readFen } from '@/core/format/typedNumber'
import type { BonusRecord } from '@/core/model/independent'
import { useFormSheet } from '@/ui/forms/useFormSheet'

type BonusType = BonusRecord['bonus_type'] | ''

/**
 * Form for a new bonus of the current month. Typed values stay until a bonus is saved; then the type must be
 * chosen again.
 */
export function useBonusForm() {
  const draft = (type: BonusType) => ({ type, amount: '', note: '', month: monthOf() })
  let typed = draft('monthly')
  return useFormSheet({
    name: 'bonus',
    // The month is set on opening, so that a retry in the next month is still the same entry.
    fields: () => Object.assign(typed, { month: monthOf() }),
    wrong: ({ type, amount }) => ({
      type: !type && '请选择奖金类型',
      amount: !readFen(amount) && '请输入有效金额',
    }),
    body: ({ type, amount, note, month }) => ({
      bonus_type: type as BonusRecord['bonus_type'],
      amount: centsToYuan(readFen(amount)),
      ...yearAndMonth(month),
      note: note || null,
    }),
    send: independentApi.createBonus,
    closed: () => (typed = draft('')),
    done: '奖金已添加',
    failed: '添加失败，请重试',
  })
}
