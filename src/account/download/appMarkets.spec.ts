/*
 * Covers user agents where rule order or word boundaries decide: "vivo V2 build Honor" gives
 * huawei because that rule is tried first, while "XMI9" lacks the standalone "mi".
 */
import { expect, it } from 'vitest'
import { detectPhoneBrand } from './appMarkets'

it.each([
  ['Mozilla/5.0 (Phone; OpenHarmony 5.0)', 'huawei'],
  ['Android 13; vivo V2 build Honor', 'huawei'],
  ['Android 14; Redmi K70', 'xiaomi'],
  ['Android 12; MI 9 Build', 'xiaomi'],
  ['Android 12; OnePlus 9', 'oppo'],
  ['Android 12; iQOO Neo', 'vivo'],
  ['Android 12; mini tablet XMI9', undefined],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)', undefined],
])('detects the brand of %s: %s', (userAgent, brand) => {
  expect(detectPhoneBrand(userAgent)).toBe(brand)
})
