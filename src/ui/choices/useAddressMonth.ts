import { type Ref, ref } from 'vue'
import { currentYear, monthOf } from '@/core/format/dates'
import { useDataChanged } from '../lists/useDataChanged'
import { useAddressValue } from './useAddressValue'

const validMonth = (value: unknown) =>
  /^\d{4}-(0[1-9]|1[0-2])$/.test(String(value)) ? String(value) : undefined

/** Returns the address of another page with a month as its query. The current month is left out. */
export const addressWithMonth = (address: string, month: string) =>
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
export function useAddressMonth(readDefault = () => monthOf(), key = 'month') {
  const defaultPeriod = usePresent(readDefault)
  return useAddressValue(
    key,
    (parameter) => validMonth(parameter) ?? defaultPeriod.value,
    (month) => (month === defaultPeriod.value ? undefined : month),
  )
}

/** Like `useAddressMonth`, for a year. */
export function useAddressYear(readDefault = currentYear) {
  const defaultPeriod = usePresent(readDefault)
  return useAddressValue(
    'year',
    (parameter) => (/^\d{4}$/.test(String(parameter)) ? Number(parameter) : defaultPeriod.value),
    (year) => (year === defaultPeriod.value ? undefined : String(year)),
  )
}
