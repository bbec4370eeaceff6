import { positionName } from '@/core/model/people/positions'
import type { useUserStore } from '@/core/stores/user'

/** The name of the user's factory and their position there. Empty without a factory. */
export function factoryBadge({
  hasFactory,
  factoryInfo,
}: Pick<ReturnType<typeof useUserStore>, 'hasFactory' | 'factoryInfo'>): string {
  if (!hasFactory) return ''
  const { name = '', role } = factoryInfo ?? {}
  return `🏭 ${[name, positionName(role) ?? role].filter(Boolean).join(' · ')}`
}
