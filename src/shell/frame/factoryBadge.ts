import type { useUserStore } from '@/core/stores/user'

const ROLES: Record<string, string> = {
  boss: '老板',
  admin: '管理员',
  manager: '经理',
  worker: '员工',
  director: '厂长',
  finance: '财务',
  inspector: '质检员',
  warehouse: '仓管员',
}

/** Whose member somebody is, and as what; empty outside a factory. */
export function factoryBadge({
  hasFactory,
  factoryInfo,
}: Pick<ReturnType<typeof useUserStore>, 'hasFactory' | 'factoryInfo'>): string {
  if (!hasFactory) return ''
  const { name = '', role } = factoryInfo ?? {}
  return `🏭 ${[name, role && (ROLES[role] ?? role)].filter(Boolean).join(' · ')}`
}
