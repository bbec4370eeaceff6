const PALETTE = [
  'var(--primary)',
  'var(--orange)',
  'var(--green)',
  'var(--red)',
  'var(--purple)',
  'var(--card-pink)',
  '#06b6d4',
  '#f97316',
]

/** Returns the background colour for a name, always the same for the same name. Grey without a name. */
export function avatarColor(name?: string | null): string {
  if (!name) return 'var(--text-tertiary)'
  let hash = 0
  // The shift works on 32 bits, but the sum isn't cut.
  for (let at = 0; at < name.length; at++) hash = name.charCodeAt(at) + ((hash << 5) - hash)
  return PALETTE[Math.abs(hash) % PALETTE.length]!
}
