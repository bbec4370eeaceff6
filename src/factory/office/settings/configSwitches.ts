import { readDecimal } from '@/core/format/typedNumber'
import { type FactoryConfig, isOn } from '@/core/model/office/factory'

/** Hint for users who may not change settings that affect wages. */
export const PAY_HINT = '这项会改变工资，要有「管理工资标准」的权限才能修改，请找老板'

/**
 * The settings to save for a production mode. With work orders, workers don't report quality, so quality and
 * rework are turned off.
 */
export function productionModeChange(config: FactoryConfig, mode: 'active' | 'dispatch'): FactoryConfig {
  if (mode === 'active') return { production_mode: 'active', dispatch_enabled: '0' }
  const off = ['quality_enabled', 'rework_enabled'].filter((key) => isOn(config, key))
  return {
    production_mode: 'dispatch',
    dispatch_enabled: '1',
    ...Object.fromEntries(off.map((key) => [key, '0'])),
  }
}

/** A message if the days for full attendance aren't a whole number from 1 to 31, otherwise undefined. */
export function wrongAttendanceDays(text: string): string | undefined {
  const days = /^\d+$/.test(text.trim()) ? Number(text) : 0
  return days >= 1 && days <= 31 ? undefined : '满勤天数须为1～31的正整数'
}

/**
 * The bonus as a plain decimal, so that "050" is stored as "50"; "0" for an empty field, undefined if it is
 * invalid.
 */
export function plainBonus(text: string): string | undefined {
  const bonus = text.trim() ? readDecimal(text) : 0
  return bonus === undefined ? undefined : String(bonus)
}
