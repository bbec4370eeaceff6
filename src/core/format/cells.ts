const MOST_CHARACTERS = 10_000

/** A text that a spreadsheet would run as a formula gets an apostrophe in front; a dash for "nothing" stays as it is. */
export function sanitizeCell(value: unknown): string | number | boolean {
  if (typeof value === 'number' || typeof value === 'boolean') return value
  const text = String(value ?? '').slice(0, MOST_CHARACTERS)
  return /^[=+\-@]./s.test(text) ? `'${text}` : text
}

/** One line of a CSV file. */
export const csvLine = (cells: unknown[]) =>
  cells.map((cell) => `"${String(sanitizeCell(cell)).replaceAll('"', '""')}"`).join(',')
