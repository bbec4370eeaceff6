const MAX_CHARACTERS = 10_000

/**
 * A value for a spreadsheet cell. Puts an apostrophe before text that would run as a formula, and cuts off
 * text after 10,000 characters.
 */
export function sanitizeCell(value: unknown): string | number | boolean {
  if (typeof value === 'number' || typeof value === 'boolean') return value
  const text = String(value ?? '').slice(0, MAX_CHARACTERS)
  return /^[=+\-@]./s.test(text) ? `'${text}` : text
}

/** One line of a CSV file, without the line break. */
export const csvLine = (cells: unknown[]) =>
  cells.map((cell) => `"${String(sanitizeCell(cell)).replaceAll('"', '""')}"`).join(',')
