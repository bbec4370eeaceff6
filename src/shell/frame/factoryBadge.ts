import { positionName } from '@/core/model/people/positions'
import type { useUserStore } from '@/core/stores/user'

/** Whose member somebody is, and as what; empty outside a factory. */
export function factoryBadge({
  hasFactory,
  factoryInfo,
}: Pick<ReturnType<typeof useUserStore>, 'hasFactory' | 'factoryInfo'>): string {
  if (!hasFactory) return ''
  const { name = '', role } = factoryInfo ?? {}
  return `🏭 ${[name, positionName(role) ?? role].filter(Boolean).join(' · ')}`
}
