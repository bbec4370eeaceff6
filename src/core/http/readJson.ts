import { formatDate } from '../format/dates'

/**
 * Fields whose value is a number or a 0/1 flag, by the last word of their names: `user_id`, `unitPrice`, `amountCents`.
 * Flags are also known by their first word: `is_read`, `need_change_password`.
 */
const NUMERIC = new Set(
  (
    'id amount cents price cost total balance wage salary bonus income expense profit revenue debit credit ' +
    'quantity qty count weight stock tiers rate pct ratio min max minutes hours days month year left ' +
    'paid unpaid overdue status voided locked resolved balanced settlement workday privacy visible bound enabled ' +
    'eligible restorable only'
  ).split(' '),
)
const FLAG = /^(is|has|can|needs?|requires)(_|[A-Z])/
/** Digits that are text: account numbers, and settings such as `bom_enabled`. */
const TEXT = /^(permanent_id|scope_id|(?!scope|full).+_enabled)$/

const isNumeric = (name: string) =>
  !TEXT.test(name) && (FLAG.test(name) || NUMERIC.has(/[A-Za-z][a-z]*$/.exec(name)?.[0].toLowerCase() ?? ''))
const isDay = (name: string) => /(^|_)(date|start|end)$|Date$|^(due|occurred)_at$/.test(name)

/** A quote inside a JSON text is escaped, so this finds nothing but fields. */
const NUMBER_AS_TEXT = /"(\w+)"\s*:\s*"(-?(?:0|[1-9]\d{0,14})(?:\.\d+)?)"/g
/** At midnight, which is 16:00 of the day before in UTC. */
const DAY_WITH_TIME = /"(\w+)"\s*:\s*"(\d{4}-\d\d-\d\d[T ](?:00:00:00(?:\.0+)?Z?|16:00:00(?:\.0+)?Z))"/g

/**
 * The content of a response; undefined if it isn't JSON. Some databases return numbers and flags as text, and days with a
 * time: "0" would count as yes, "7" wouldn't be person 7, and "1" + "2" would be "12".
 */
export function readJson(text: string): unknown {
  const plain = text
    .replace(NUMBER_AS_TEXT, (field, name: string, number: string) =>
      isNumeric(name) ? `"${name}":${number}` : field,
    )
    .replace(DAY_WITH_TIME, (field, name: string, moment: string) =>
      isDay(name) ? `"${name}":"${formatDate(moment)}"` : field,
    )
  try {
    return JSON.parse(plain)
  } catch {
    return undefined
  }
}
