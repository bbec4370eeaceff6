/*
 * Sets up one form sheet for creating and editing loans. The fields hold text, which is checked
 * first and then converted into the request body that both API calls take. Amounts go through
 * readFen in both steps, so what is checked is also what is sent.
 */
import { borrowingApi } from '@/core/api/borrowing'
import { todayIsoDate } from '@/core/format/dates'
import { centsToYuan, yuanText } from '@/core/format/money'
import { readFen } from '@/core/format/typedNumber'
import type { BorrowingEntry, NewBorrowing } from '@/core/model/bookkeeping'
import { useFormSheet } from '@/ui/forms/useFormSheet'

const INCOMPLETE = '请填写完整信息'

/** Form for a new loan or, when opened with an entry, for editing it. */
export const useBorrowingForm = () =>
  useFormSheet({
    name: 'money lent',
    // An entry without a due date gives an empty field, which is sent as null again; only a new
    // loan starts with today.
    fields: (entry?: BorrowingEntry) => ({
      type: entry?.type ?? '借出',
      counterparty: entry?.counterparty ?? '',
      amount: entry ? String(entry.amount) : '',
      dueDate: entry ? (entry.due_date ?? '').slice(0, 10) : todayIsoDate(),
      note: entry?.note ?? '',
    }),
    // A blank amount and one that reads as 0 get different messages.
    wrong: ({ counterparty, amount }) => ({
      counterparty: !counterparty.trim() && INCOMPLETE,
      amount: !amount.trim() ? INCOMPLETE : !readFen(amount) && '请输入有效金额',
    }),
    body: ({ type, counterparty, amount, dueDate, note }): NewBorrowing => ({
      type,
      counterparty: counterparty.trim(),
      amount: centsToYuan(readFen(amount)),
      due_date: dueDate || null,
      note: note || null,
    }),
    send: (entry, options) =>
      borrowingApi.createBorrowing(entry, {
        ...options,
        summary: `${entry.type} ${entry.counterparty} ${yuanText(entry.amount)}`,
      }),
    change: (edit, options, { id, counterparty }) =>
      borrowingApi.updateBorrowing(id, edit, { ...options, summary: `借钱记录 ${counterparty}` }),
    outboxDomain: 'borrowing.update',
    done: (entry) => (entry ? '更新成功' : '新增成功'),
    failed: '保存失败，请检查后重试',
  })
