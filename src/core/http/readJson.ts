import { formatDate } from '../format/dates'

/**
 * Fields whose value is a number or a 0/1 flag, by the last word of their names: `user_id`, `unitPrice`,
 * `amountCents`. Flags and totals are also recognised by their first word: `is_read`, `totalValue`.
 */
const NUMERIC = new Set(
  (
    'id ids amount cents price cost total balance wage salary bonus income expense profit revenue debit credit ' +
    'quantity qty count weight stock tiers rate pct ratio min max minutes hours days month year left ' +
    'paid unpaid overdue status voided locked resolved balanced settlement workday privacy visible bound enabled ' +
    'eligible restorable available only score active healthy degraded incomplete capped comparable conserves ' +
    'cycle insufficient truncated required exists relogin configured shared invited'
  ).split(' '),
)
const FIRST = /^(is|has|can|needs?|requires|total)(_|[A-Z])/
/** Exceptions whose digits are text: account numbers, ids of imports, and settings such as `bom_enabled`. */
const TEXT = /^(permanent_id|scope_id|batch_?id|(?!scope|full).+_enabled)$/i

const isNumeric = (name: string) =>
  !TEXT.test(name) && (FIRST.test(name) || NUMERIC.has(/[A-Za-z][a-z]*$/.exec(name)?.[0].toLowerCase() ?? ''))
const isDay = (name: string) => /(^|_)(date|start|end|deadline)$|Date$|^(due|occurred)_at$/.test(name)

/** A number that converts exactly. Longer ones, such as 64-bit ids, would be rounded; "007" is a code. */
const NUMBER = /^-?(0|[1-9]\d{0,14})(\.\d+)?$/
/** A date sent as a timestamp: 00:00, or 16:00 UTC, which is midnight in China. */
const MIDNIGHT = /^\d{4}-\d\d-\d\d[T ](00:00:00(\.0+)?(Z|\+08:00)?|16:00:00(\.0+)?Z)$/

const readNumber = (text: string) => (NUMBER.test(text) ? Number(text) : text)
const readDay = (text: string) => (MIDNIGHT.test(text) ? formatDate(text) : text)
const keepText = (text: string) => text

/** The conversion for each field name. It is cached because names repeat in every row. */
const readers = new Map<string, typeof readNumber>()

function readerOf(name: string) {
  let reader = readers.get(name)
  if (!reader) {
    reader = isNumeric(name) ? readNumber : isDay(name) ? readDay : keepText
    readers.set(name, reader)
  }
  return reader
}

/** Lists inside records. Some services send null for an empty one. */
const LISTS = ['children', 'prerequisites', 'implies', 'added', 'removed', 'wageRows', 'bookRows']

/**
 * Converts the values in a record, in place. For an array, `list` is the name of the field that holds it.
 */
function readValues(record: Record<string, unknown>, list?: string) {
  for (const name in record) {
    const value = record[name]
    if (typeof value === 'string') record[name] = readerOf(list ?? name)(value)
    else if (value === null && LISTS.includes(name)) record[name] = []
    else if (typeof value === 'object')
      readValues(value as typeof record, Array.isArray(value) ? name : undefined)
  }
}

/**
 * Parses a response; undefined if it isn't JSON. Some services send numbers and flags as text, and dates as
 * timestamps. These are converted, depending on the field's name: otherwise "0" would be truthy, and "1" +
 * "2" would be "12".
 */
export function readJson(text: string): unknown {
  try {
    const content: unknown = JSON.parse(text)
    if (typeof content === 'object') readValues(content as Record<string, unknown>)
    return content
  } catch {
    return undefined
  }
}
