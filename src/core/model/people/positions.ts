/** What each position of a factory is called, in the order in which a factory fills them. */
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
const FORMER: Record<string, Position | undefined> = {
  team_leader: 'leader',
  group_leader: 'leader',
  foreman: 'leader',
  administrator: 'admin',
}

/** The one name of a position, on every page; nothing for a code that is none. */
export function positionName(code?: string | null): string | undefined {
  const position = FORMER[code ?? ''] ?? code ?? ''
  return Object.hasOwn(POSITIONS, position) ? POSITIONS[position as Position] : undefined
}
