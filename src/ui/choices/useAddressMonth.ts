import { monthOf } from '@/core/format/dates'
import { useAddressValue } from './useAddressValue'

const known = (value: unknown) => (/^\d{4}-(0[1-9]|1[0-2])$/.test(String(value)) ? String(value) : undefined)

/** The address of another page, on the month that is shown here. */
export const monthIn = (address: string, month: string) =>
  month === monthOf() ? address : `${address}?month=${month}`

/**
 * The month that a page shows, as "YYYY-MM". It stands in the address, so that a reload, "back" and a link keep it; the
 * usual one, which is the present one unless told otherwise, needs no word there.
 *
 *     const month = useAddressMonth()
 */
export const useAddressMonth = (usual = monthOf(), key = 'month') =>
  useAddressValue(
    key,
    (word) => known(word) ?? usual,
    (month) => (month === usual ? undefined : month),
  )

/** The same for a year. */
export const useAddressYear = (usual = new Date().getFullYear()) =>
  useAddressValue(
    'year',
    (word) => (/^\d{4}$/.test(String(word)) ? Number(word) : usual),
    (year) => (year === usual ? undefined : String(year)),
  )
