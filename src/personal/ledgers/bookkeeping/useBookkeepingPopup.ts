import { computed, reactive, ref } from 'vue'
import { bookkeepingApi } from '@/core/api/bookkeeping'
import { familyApi } from '@/core/api/family'
import {
  expenseCategories,
  incomeCategories,
  lastUsedCategory,
  recentCategories,
  rememberCategoryUse,
} from '@/core/api/bookkeepingCategories'
import { nowLocalInputValue, todayIsoDate } from '@/core/format/dates'
import { centsToYuanText, yuanText } from '@/core/format/money'
import { readFen } from '@/core/format/typedNumber'
import type { BookkeepingType, PersonalBookkeepingEntry } from '@/core/model/bookkeeping'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useLatest } from '@/ui/lists/useLatest'

const blankEntry = () => ({
  /** Undefined until the user chooses a category; the last used one applies. */
  category_id: undefined as number | undefined,
  amount: '',
  record_date: todayIsoDate(),
  note: '',
})

type Fields = { type: BookkeepingType } & Record<BookkeepingType, ReturnType<typeof blankEntry>>

const REQUESTS = {
  expense: { send: bookkeepingApi.addBookkeepingExpense, label: '支出' },
  income: { send: bookkeepingApi.addBookkeepingIncome, label: '收入' },
}

/**
 * Form for a new expense or income. Both have fields of their own, so switching between them loses nothing.
 * An expense can be shared with a travel group.
 */
export function useBookkeepingPopup() {
  const categories = useLatest(async () => {
    const all = await bookkeepingApi.getBookkeepingCategories()
    return { income: incomeCategories(all), expense: expenseCategories(all) }
  }, ['bookkeeping'])
  /** An expense can be shared with the latest travel group that existed on its day. */
  const groups = useLatest(familyApi.getMyGroups, ['family'])
  const journeyOn = (day: string) =>
    groups.data?.groups
      .filter(({ takes_journey_id, created_at = '' }) => takes_journey_id && created_at.slice(0, 10) <= day)
      .at(-1)

  const categoriesOf = (type: BookkeepingType) => categories.data?.[type] ?? []

  function chosenOf({ type, ...entries }: Fields) {
    const id = entries[type].category_id ?? lastUsedCategory(type)
    return categoriesOf(type).find((category) => category.id === id)
  }

  /** The type and category that were submitted last. */
  let lastSubmitted = { type: 'expense' as BookkeepingType, category_id: 0 }

  const form = useFormSheet({
    name: 'income or expense',
    fields: () => ({
      type: 'expense' as BookkeepingType,
      expense: blankEntry(),
      income: blankEntry(),
      isShared: false,
      /** Set on opening, so that a retry a minute later is still the same entry. */
      time: nowLocalInputValue().slice(11),
    }),
    wrong(fields) {
      const missing = '请选择分类并输入金额'
      const faults = {
        amount: !readFen(fields[fields.type].amount) && missing,
        category_id: !chosenOf(fields) && missing,
      }
      return fields.type === 'income' ? { income: faults } : { expense: faults }
    },
    body(fields): PersonalBookkeepingEntry {
      const category_id = chosenOf(fields)!.id
      lastSubmitted = { type: fields.type, category_id }
      const { amount, record_date, note } = fields[fields.type]
      const journey = fields.type === 'expense' && fields.isShared && journeyOn(record_date)
      return {
        category_id,
        amount: centsToYuanText(readFen(amount)),
        record_date,
        record_time: `${record_date}T${fields.time}`,
        note: note.trim(),
        ...(journey && { journey_id: journey.id }),
      }
    },
    async send(entry, options) {
      const { send, label } = REQUESTS[lastSubmitted.type]
      await send(entry, { ...options, summary: `${label} ${yuanText(entry.amount)}` })
    },
    closed: () => rememberCategoryUse(lastSubmitted.type, lastSubmitted.category_id),
    done: () => `${REQUESTS[lastSubmitted.type].label}已记录`,
    failed: '记录失败',
  })

  const active = computed(() => categoriesOf(form.fields.type))
  /** Recently used categories. They don't change while the form is open, so that none moves. */
  const openings = ref(0)
  const recent = computed(() => (openings.value ? recentCategories(active.value, form.fields.type) : []))
  return reactive({
    form,
    categories,
    categoryById: (id: unknown) =>
      [...categoriesOf('expense'), ...categoriesOf('income')].find((category) => category.id === Number(id)),
    journey: computed(() => {
      const { type, expense } = form.fields
      return type === 'expense' ? journeyOn(expense.record_date) : undefined
    }),
    chosen: computed(() => chosenOf(form.fields)),
    recent,
    others: computed(() => active.value.filter((category) => !recent.value.includes(category))),
    open() {
      openings.value++
      form.open()
      void categories.reload()
    },
  })
}
export type BookkeepingPopup = ReturnType<typeof useBookkeepingPopup>
