import { today } from './clock'
import { text } from './fields'
import { refuse } from './refusal'

/** The requested year as "YYYY"; by default the current one. Refuses invalid years. */
export function requestedYear({ year }: Record<string, string>) {
  const requested = text(year) || today().slice(0, 4)
  return /^20\d\d$/.test(requested) ? requested : refuse('年份不正确')
}

type Results<Parts extends Record<string, () => unknown>> = {
  [Name in keyof Parts]: ReturnType<Parts[Name]> | { error: string }
}

/**
 * Calculates each part of a report. Parts that fail contain an error instead, and are named in `degraded`.
 */
export function computeParts<Parts extends Record<string, () => unknown>>(parts: Parts) {
  const degraded: string[] = []
  const results = Object.entries(parts).map(([name, calculate]) => {
    try {
      return [name, calculate()]
    } catch (failure) {
      console.error(`[service] annual ${name}`, failure)
      degraded.push(name)
      return [name, { error: '该分区加载失败，请重试' }]
    }
  })
  return { parts: Object.fromEntries(results) as Results<Parts>, degraded }
}

export const yearSheet = (name: string, headers: string[], rows: unknown[][]) => ({ name, headers, rows })

/**
 * The content of an annual report's workbook, from which the client creates the file. `of` is a line that
 * names the factory or person. Parts that failed have no sheet, and are named in `degraded`.
 */
export const yearWorkbook = (
  year: string,
  {
    of,
    sheets,
    degraded,
  }: { of: string; sheets: (ReturnType<typeof yearSheet> | false)[]; degraded: string[] },
) => ({
  sheets: sheets.flatMap((sheet) => (sheet ? { ...sheet, title: `Kelvra · ${year}年度报表` } : [])),
  meta_lines: [of, `统计年度：${year}年`],
  degraded,
  filename: `Kelvra_年度报表_${year}.xlsx`,
})
