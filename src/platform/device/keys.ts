const letters = () => Math.random().toString(36).slice(2).padEnd(8, '0').slice(0, 8)

/** Returns a key made of the prefix, the current time and eight random characters. */
export const timeKey = (prefix: string) => `${prefix}${Date.now()}-${letters()}`

/** Returns the prefix with a random UUID. Plain http pages have no `randomUUID`, so they use `timeKey`. */
export const uniqueKey = (prefix = '') =>
  'randomUUID' in crypto ? prefix + crypto.randomUUID() : timeKey(prefix || 'ob-')
