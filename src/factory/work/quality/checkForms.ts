/*
 * Defines the forms of quality inspections: creating a batch, entering its result and recording
 * its defects. Each one gives `useFormSheet` its empty fields, a check of the typed text, and a
 * conversion of that text into the request that is sent. Quantities stay strings until the
 * conversion. The check and the conversion read them with the same function, so what is sent is
 * the number that was checked.
 */
import { qualityApi } from '@/core/api/factory/work'
import { formatQuantity } from '@/core/format/quantity'
import { readDecimal, readWhole } from '@/core/format/typedNumber'
import type {
  QualityCheck,
  QualityCheckType,
  NewQualityCheck,
  QualityOutcome,
} from '@/core/model/work/quality'
import { useUserStore } from '@/core/stores/user'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/**
 * Reads the store on each call, so a request gets the factory that is current when its body is
 * built.
 */
const factoryId = () => useUserStore().factoryInfo?.id ?? undefined

/** Form for a new inspection batch. */
export const useNewCheck = () =>
  useFormSheet({
    name: 'quality check',
    fields: () => ({
      product_id: null as number | null,
      product_name: '',
      check_type: undefined as QualityCheckType | undefined,
      total_qty: '',
    }),
    wrong: ({ product_id, check_type, total_qty }) => ({
      product_id: !product_id && '请选择产品',
      check_type: !check_type && '请选择检验类型',
      total_qty: !total_qty.trim() ? '请输入数量' : readWhole(total_qty) <= 0 && '数量必须大于0',
    }),
    // `total_qty` is taken out of the spread because the field holds text, while the request needs
    // a number.
    body: ({ total_qty, ...check }): NewQualityCheck => ({
      factory_id: factoryId(),
      ...check,
      total_qty: readWhole(total_qty),
    }),
    send: (body, options) =>
      qualityApi.createCheck(body, {
        ...options,
        summary: `${body.product_name} · ${formatQuantity(body.total_qty)}`,
      }),
    done: '创建成功',
    failed: '创建失败',
  })

/** Typed numbers of passed and defective pieces. */
export interface Counts {
  pass_qty: string
  defect_qty: string
}

/** Error messages for the counts: passed and defective pieces have to add up to the total. */
export function wrongInCounts({ pass_qty, defect_qty }: Counts, total: number) {
  // Needed besides the sum: for a total of 10, the counts 12 and -2 are refused.
  const isCounted = [pass_qty, defect_qty].every((typed) => readDecimal(typed) !== undefined)
  // Compares whole numbers, just as `resultBody` sends them: 8.7 and 2 count as 8 + 2 and fit a
  // total of 10.
  const addsUp = isCounted && readWhole(pass_qty) + readWhole(defect_qty) === total
  // A wrong sum is reported at the defect count, and only when that field isn't blank, so a blank
  // one gets its own message first.
  return {
    pass_qty: !pass_qty.trim() && '请输入合格数',
    defect_qty: !defect_qty.trim() ? '请输入不良数' : !addsUp && `合格数+不良数必须等于${total}`,
  }
}

/** Request with the result of an inspection: it fails if any piece is defective. */
export function resultBody(counts: Counts): QualityOutcome {
  // The result follows from the whole number: 2.7 is sent as 2 and fails the inspection, while 0
  // passes it.
  const defect_qty = readWhole(counts.defect_qty)
  return { pass_qty: readWhole(counts.pass_qty), defect_qty, result: defect_qty > 0 ? 'fail' : 'pass' }
}

/** Form for the result of an inspection. */
export const useCheckResult = () =>
  useFormSheet({
    // The inspection isn't used for the fields, but its type makes `total_qty`, `id` and
    // `batch_no` known to the functions below.
    fields: (_check: QualityCheck): Counts => ({ pass_qty: '', defect_qty: '' }),
    wrong: (counts, { total_qty }) => wrongInCounts(counts, total_qty),
    body: resultBody,
    send: (body, options, { id, batch_no }) =>
      qualityApi.updateCheck(id, body, { ...options, summary: batch_no }),
    done: '提交成功',
    failed: '提交失败',
  })

/** Form for defects. After each one it opens again for the next. */
export function useNewDefect() {
  const form = useFormSheet({
    name: 'defect',
    fields: (_check: QualityCheck) => ({ defect_type: '', qty: '' }),
    wrong: ({ defect_type, qty }) => ({
      defect_type: !defect_type.trim() && '请输入缺陷名称',
      qty: !qty.trim() ? '请输入数量' : readWhole(qty) <= 0 && '数量必须大于0',
    }),
    // The defect is tied to the inspection the form was opened with, and its name is sent without
    // surrounding spaces.
    body: ({ defect_type, qty }, { id }) => ({
      factory_id: factoryId(),
      check_id: id,
      defect_type: defect_type.trim(),
      qty: readWhole(qty),
    }),
    send: (body, options) =>
      qualityApi.createDefect(body, {
        ...options,
        summary: `${body.defect_type} · ${formatQuantity(body.qty)}`,
      }),
    // Passes on the same inspection, so the next defect belongs to it as well. `form` is already
    // assigned when this runs; the explicit `void` keeps its type from depending on itself.
    closed: (check): void => form.open(check),
    done: '添加成功',
    failed: '添加失败',
  })
  return form
}
