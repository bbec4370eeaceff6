import type { SalarySetupHealth } from '@/core/model/pay/wages'

const CHECKS: [name: string, text: string][] = [
  ['enterprise_profile', '企业资料未完成'],
  ['has_products', '没有启用产品'],
  ['has_tiers', '没有生效工资档位'],
  ['has_staff', '没有在职员工'],
]
const LISTS: [name: string, text: string][] = [
  ['products_without_price', '个产品没有有效定价'],
  ['staff_without_tier', '名计件员工没有绑定工资档位'],
]

/** What is still missing before wages can be worked out, in one line. */
export function setupText(checks: SalarySetupHealth['checks']): string {
  const missing = CHECKS.filter(([name]) => (checks?.[name] as { ok?: unknown } | undefined)?.ok === false)
  const counted = LISTS.flatMap(([name, text]) => {
    const list = checks?.[name]
    return Array.isArray(list) && list.length ? [`${list.length} ${text}`] : []
  })
  return [...missing.map(([, text]) => text), ...counted].join('；') || '请打开工资设置向导核对配置'
}

/** A product without a price that pays anybody. */
export interface UnpricedProduct {
  id: number
  name: string
  unit?: string
}

export const unpricedIn = (checks: SalarySetupHealth['checks']): UnpricedProduct[] => {
  const list = checks?.products_without_price
  return Array.isArray(list)
    ? (list as Partial<UnpricedProduct>[]).filter((row): row is UnpricedProduct =>
        Boolean(row?.id && row.name),
      )
    : []
}
