const letters = () => Math.random().toString(36).slice(2).padEnd(8, '0').slice(0, 8)

/** A key that says when it was made: the moment and eight random letters behind a prefix. */
export const timeKey = (prefix: string) => `${prefix}${Date.now()}-${letters()}`

/** A key no other write has. Plain http pages have no `randomUUID`, so the moment serves there. */
export const uniqueKey = (prefix = '') =>
  'randomUUID' in crypto ? prefix + crypto.randomUUID() : timeKey(prefix || 'ob-')
