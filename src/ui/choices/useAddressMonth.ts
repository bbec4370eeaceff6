import { type Ref, ref } from 'vue'
import { currentYear, monthOf } from '@/core/format/dates'
import { useDataChanged } from '../lists/useDataChanged'
import { useAddressValue } from './useAddressValue'

const known = (value: unknown) => (/^\d{4}-(0[1-9]|1[0-2])$/.test(String(value)) ? String(value) : undefined)

/** Adds a month to the address of another page, as its query. The current month is left out. */
export const monthIn = (address: string, month: string) =>
  month === monthOf() ? address : `${address}?month=${month}`

/** The current month or year, updated while a page stays open. */
function usePresent<Period>(read: () => Period) {
  const present = ref(read()) as Ref<Period>
  useDataChanged([], () => (present.value = read()))
  return present
}

/**
 * The month that a page shows ("YYYY-MM"). It is kept in the address, so that a reload, "back" and links keep
 * it. The default, usually the current month, is left out there, and replaces an invalid month.
 *
 *     const month = useAddressMonth()
 */
export function useAddressMonth(readUsual = () => monthOf(), key = 'month') {
  const usual = usePresent(readUsual)
  return useAddressValue(
    key,
    (word) => known(word) ?? usual.value,
    (month) => (month === usual.value ? undefined : month),
  )
}

/** Like `useAddressMonth`, for a year. */
export function useAddressYear(readUsual = currentYear) {
  const usual = usePresent(readUsual)
  return useAddressValue(
    'year',
    (word) => (/^\d{4}$/.test(String(word)) ? Number(word) : usual.value),
    (year) => (year === usual.value ? undefined : String(year)),
  )
}
