/** The name of each position in a factory, including workers and the boss. */
export const POSITIONS = {
  worker: '生产工人',
  leader: '组长',
  supervisor: '车间主任',
  manager: '厂长',
  director: '生产厂长',
  warehouse: '仓管员',
  inspector: '质检员',
  finance: '财务',
  admin: '管理员',
  boss: '老板',
} as const
export type Position = keyof typeof POSITIONS

/** Older codes for the same positions. */
const FORMER_CODES: Record<string, Position | undefined> = {
  team_leader: 'leader',
  group_leader: 'leader',
  foreman: 'leader',
  administrator: 'admin',
}

/** The name of a position, also for its older codes; undefined for an unknown code. */
export function positionName(code?: string | null): string | undefined {
  const position = FORMER_CODES[code ?? ''] ?? code ?? ''
  return Object.hasOwn(POSITIONS, position) ? POSITIONS[position as Position] : undefined
}
