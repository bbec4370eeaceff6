import { type Ref, ref } from 'vue'
import { monthOf } from '@/core/format/dates'
import { useDataChanged } from '../lists/useDataChanged'
import { useAddressValue } from './useAddressValue'

const known = (value: unknown) => (/^\d{4}-(0[1-9]|1[0-2])$/.test(String(value)) ? String(value) : undefined)

/** The address of another page, on the month that is shown here. */
export const monthIn = (address: string, month: string) =>
  month === monthOf() ? address : `${address}?month=${month}`

/** The present month or year: a page that is left open over its end goes on with the next. */
function usePresent<Period>(read: () => Period) {
  const present = ref(read()) as Ref<Period>
  useDataChanged([], () => (present.value = read()))
  return present
}

/**
 * The month that a page shows, as "YYYY-MM". It stands in the address, so that a reload, "back" and a link keep it; the
 * usual one, which is the present one unless told otherwise, needs no word there.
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

/** The same for a year. */
export function useAddressYear(readUsual = () => new Date().getFullYear()) {
  const usual = usePresent(readUsual)
  return useAddressValue(
    'year',
    (word) => (/^\d{4}$/.test(String(word)) ? Number(word) : usual.value),
    (year) => (year === usual.value ? undefined : String(year)),
  )
}
