import type { SalarySetupHealth } from '@/core/model/pay/wages'

const CHECKS = [
  ['enterprise_profile', '企业资料未完成'],
  ['has_products', '没有启用产品'],
  ['has_tiers', '没有生效工资档位'],
  ['has_staff', '没有在职员工'],
] as const
const LISTS = [
  ['products_without_price', '个产品没有有效定价'],
  ['staff_without_tier', '名计件员工没有绑定工资档位'],
] as const

/**
 * Lists in one line what is missing before wages can be calculated. If the service found a gap but doesn't
 * name it, suggests checking the settings.
 */
export function setupText(checks: SalarySetupHealth['checks']): string {
  const missing = CHECKS.flatMap(([name, text]) => (checks?.[name]?.ok === false ? text : []))
  const counted = LISTS.flatMap(([name, text]) => {
    const { length = 0 } = checks?.[name] ?? []
    return length ? `${length} ${text}` : []
  })
  return [...missing, ...counted].join('；') || '请打开工资设置向导核对配置'
}
