import { computed, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { monthOf } from '@/core/format/dates'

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
export function useAddressMonth(usual = monthOf()) {
  const route = useRoute()
  const router = useRouter()
  const path = route.path
  const told = () => known(route.query.month) ?? usual
  const shown = ref(told())
  // A page on its way out has another address already.
  watch(told, (month) => route.path === path && (shown.value = month))

  return computed({
    get: () => shown.value,
    set(month) {
      shown.value = month
      const query = { ...route.query, month: month === usual ? undefined : month }
      void router.replace({ query, hash: route.hash })
    },
  })
}
