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

/** The same name always bears the same colour. */
export function avatarColor(name?: string | null): string {
  if (!name) return 'var(--text-tertiary)'
  let hash = 0
  // Only what is shifted is cut to 32 bits, never the sum.
  for (let at = 0; at < name.length; at++) hash = name.charCodeAt(at) + ((hash << 5) - hash)
  return PALETTE[Math.abs(hash) % PALETTE.length]!
}
