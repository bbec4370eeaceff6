import { readDecimal } from '@/core/format/typedNumber'
import type { FactoryConfig } from '@/core/model/office/factory'

/** Beside settings that change wages, for whoever may only change the others. */
export const PAY_HINT = '这项会改变工资，要有「管理工资标准」的权限才能修改，请找老板'

export const isOn = (config: FactoryConfig, key: string) => String(config[key]) === '1'

/** Handing out work orders leaves no room for what workers would say about quality in their reports. */
export function productionModeChange(config: FactoryConfig, mode: 'active' | 'dispatch'): FactoryConfig {
  if (mode === 'active') return { production_mode: 'active', dispatch_enabled: '0' }
  const off = ['quality_enabled', 'rework_enabled'].filter((key) => isOn(config, key))
  return {
    production_mode: 'dispatch',
    dispatch_enabled: '1',
    ...Object.fromEntries(off.map((key) => [key, '0'])),
  }
}

export function wrongAttendanceDays(text: string): string | undefined {
  const days = /^\d+$/.test(text.trim()) ? Number(text) : 0
  return days >= 1 && days <= 31 ? undefined : '满勤天数须为1～31的正整数'
}

/** Plain decimals, so that "050" is stored as "50"; undefined for what is no bonus. */
export function plainBonus(text: string): string | undefined {
  const bonus = text.trim() ? readDecimal(text) : 0
  return bonus === undefined ? undefined : String(bonus)
}
