/*
 * Checks that failed checks come before counted lists, and that the fallback text appears when no
 * gap is named.
 */
import { expect, it } from 'vitest'
import { setupText } from './setupHealth'

it.each([
  [
    { products_without_price: [1, 2, 3].map((id) => ({ id, name: '圆桌' })), has_tiers: { ok: false } },
    '没有生效工资档位；3 个产品没有有效定价',
  ],
  [{ has_staff: { ok: true }, staff_without_tier: [] }, '请打开工资设置向导核对配置'],
  [null, '请打开工资设置向导核对配置'],
])('names what is missing: %j', (checks, text) => {
  expect(setupText(checks)).toBe(text)
})
