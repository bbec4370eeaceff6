import { localStore } from '@/platform/device/storage'

/** What the record forms remember on this device, so that the next entry needs fewer taps. */

/** The tabs of the record form, one for each kind of pay. */
export const RECORD_MODES = ['piece', 'weight', 'daily', 'hourly', 'monthly'] as const
export type RecordMode = (typeof RECORD_MODES)[number]

const MODE_KEY = 'tlx_last_record_mode'
const PLACE_KEY = 'tlx_last_place_id'
const PRODUCT_ID_KEYS = ['lastUsedProductId', 'last_product_id']
const PRODUCT_NAME_KEY = 'lastUsedProductName'

const isRecordMode = (mode: unknown): mode is RecordMode => RECORD_MODES.includes(mode as RecordMode)

/** The tab used last on this device; null if there is none. */
export function readLastRecordMode(): RecordMode | null {
  const mode = localStore.get(MODE_KEY)
  return isRecordMode(mode) ? mode : null
}

/** Remembers the selected tab. Unknown modes are ignored. */
export function rememberRecordMode(mode: unknown) {
  if (isRecordMode(mode)) localStore.set(MODE_KEY, mode)
}

/**
 * The tab selected at first: the last used one, or the one that fits the worker's pay. For workers paid by the
 * day, that is `monthly`, not `daily`.
 */
export function preferredRecordMode(salaryType?: string | null): RecordMode {
  const remembered = readLastRecordMode()
  if (remembered) return remembered
  if (salaryType === 'hourly') return 'hourly'
  return salaryType === 'monthly' || salaryType === 'daily' ? 'monthly' : 'piece'
}

const placeIdOf = (value: unknown) => {
  const id = Number(value)
  return Number.isInteger(id) && id > 0 ? id : null
}

/** Remembers the last used place. An invalid id deletes it. */
export function rememberPlaceId(id: unknown) {
  const placeId = placeIdOf(id)
  if (placeId) localStore.set(PLACE_KEY, String(placeId))
  else localStore.remove(PLACE_KEY)
}

/** The remembered place; null if it is archived or not in the list. */
export function restoreLastPlace<Place extends { id: number | string; status?: string }>(
  places: Place[] | null | undefined,
): Place | null {
  const placeId = placeIdOf(localStore.get(PLACE_KEY))
  if (!placeId || !Array.isArray(places)) return null
  return places.find((place) => place && Number(place.id) === placeId && place.status !== 'ended') ?? null
}

export function rememberProduct(id: number | string, name: string) {
  for (const key of PRODUCT_ID_KEYS) localStore.set(key, String(id))
  if (name) localStore.set(PRODUCT_NAME_KEY, name)
}

export const remembersProduct = () => PRODUCT_ID_KEYS.some((key) => localStore.get(key))

/** The last used product, found by its id or else by its name. */
export function restoreLastProduct<
  Product extends { id: number | string; product_name?: string; name?: string },
>(products: Product[]): Product | undefined {
  const id = PRODUCT_ID_KEYS.map((key) => localStore.get(key)).find(Boolean)
  const name = localStore.get(PRODUCT_NAME_KEY)
  return (
    products.find((product) => String(product.id) === id) ??
    (name ? products.find((product) => (product.product_name || product.name) === name) : undefined)
  )
}
