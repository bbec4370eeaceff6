import { MAX_TEXT_LENGTHS, type TextKind } from '../src/core/format/textLengths'
import { wholeFen } from '../src/core/format/typedNumber'
import { removeControlCharacters } from '../src/core/format/unseen'
import { addDays, minutesFromNow, today } from './clock'
import type { Fields } from './database'
import { refuse } from './refusal'

export { wholeFen }

/**
 * The trimmed text of a string or number; empty for anything else. For values that weren't typed by a user.
 */
export const plainText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/**
 * Like `plainText`, for texts typed by a user: removes invisible characters, and refuses a text that is too
 * long.
 */
export function text(value: unknown, kind: TextKind = 'text') {
  const [typed, longest] = [removeControlCharacters(plainText(value)), MAX_TEXT_LENGTHS[kind]]
  return typed.length > longest ? refuse(`内容太长：最多 ${longest} 字，现在 ${typed.length} 字`) : typed
}

/** Like `text`, but keeps undefined and null. */
export const textOrNone = (value: unknown, kind?: TextKind) =>
  value === undefined || value === null ? value : text(value, kind)

/** The value if it's one of the allowed words, otherwise `defaultWord`. */
export const allowedWord = <Word extends string>(
  value: unknown,
  defaultWord: Word,
  ...others: Word[]
): Word => others.find((word) => word === plainText(value)) ?? defaultWord

/** A finite number, also from numeric text; NaN for anything else, an empty text included. */
export function number(value: unknown) {
  const read = Number(plainText(value) || Number.NaN)
  return Number.isFinite(read) ? read : Number.NaN
}

/** Whether a flag sent by a client is set: true, 1 or "1". */
export const flag = (value: unknown) => value === true || value === 1 || value === '1'

export const isMonth = (value: string) => /^\d{4}-(0[1-9]|1[0-2])$/.test(value)

/** Whether the text is an existing date as "YYYY-MM-DD". */
export const isDay = (value: string) => /^\d{4}-\d{2}-\d{2}$/.test(value) && addDays(value, 0) === value

/**
 * The requested "YYYY-MM", from `month` alone or from `year` and `month`; by default the current month.
 * Refuses invalid ones.
 */
export function requestedMonth({ year, month = '' }: Record<string, string>) {
  const requested = year ? `${year}-${month.padStart(2, '0')}` : month || today().slice(0, 7)
  return isMonth(requested) ? requested : refuse('月份不正确')
}

/** The requested date as "YYYY-MM-DD"; `fallback`, by default today, if it's empty. Refuses invalid dates. */
export function requestedDay(value: unknown, fallback = today()) {
  const day = plainText(value).slice(0, 10)
  return !day ? fallback : isDay(day) ? day : refuse('日期不正确')
}

/** Like `requestedDay`, but refuses future dates. */
export function requestedPastDay(value: unknown, fallback = today()) {
  const day = requestedDay(value, fallback)
  return day > today() ? refuse('日期不能晚于今天') : day
}

/**
 * The requested date and time as "YYYY-MM-DD HH:mm:ss". A date alone gets the time of `defaultMoment`, or is
 * refused if there is none. Empty and invalid values are refused too.
 */
export function requestedMoment(value: unknown, defaultMoment = '', message = '日期不正确') {
  const [, day = '', time = defaultMoment.slice(11)] =
    /^(\S{10})(?:[ T]((?:[01]\d|2[0-3])(?::[0-5]\d){1,2}))?$/.exec(plainText(value)) ?? []
  return isDay(day) && time ? `${day} ${time.padEnd(8, ':00')}` : refuse(message)
}

/** The items of a list, each read with `text`; an empty list if the value isn't a list. */
export const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.map((each: unknown) => text(each)) : []

/** The objects in a list; empty if the value isn't a list. */
export const listOf = (value: unknown): Fields[] =>
  Array.isArray(value) ? value.filter((item) => item !== null && typeof item === 'object') : []

/**
 * The date of a work entry; missing and future dates are refused. In the last hour of a day the next date is
 * accepted, because a phone's clock may run a little fast.
 */
export function workDay(value: unknown) {
  const day = plainText(value)
  if (!isDay(day) || day < '2000') refuse('日期不正确')
  if (day > minutesFromNow(60).slice(0, 10)) refuse('不能选择未来时间')
  return day
}

/** Converts fen to a text in yuan: "12.50". */
export const yuan = (fen: number) => (fen / 100).toFixed(2)

/** Converts yuan to whole fen; 0 if the value isn't a number. */
export const fenOf = (value: unknown) => wholeFen((number(value) || 0) * 100)

/** Rounds a quantity to four decimals, which removes errors of binary fractions. */
export const roundQuantity = (quantity: number) => Math.round(quantity * 10_000) / 10_000

/** The highest accepted amount: one million yuan. */
export const MAX_FEN = 100_000_000

/**
 * Returns an amount of whole fen above 0, or refuses it with `message`. Amounts above `max` are refused too.
 */
export function amountFen(value: unknown, message: string, max = MAX_FEN) {
  const fen = number(value)
  if (fen > max) refuse(`金额太大：最多 ${max / 1_000_000} 万元`)
  return Number.isInteger(fen) && fen > 0 ? fen : refuse(message)
}

/**
 * Converts an amount typed in yuan to fen, rounded. Refuses 0, negative amounts and those above `MAX_FEN`.
 */
export const typedFen = (value: unknown, message: string) => amountFen(fenOf(value), message)

export const sum = <T>(rows: Iterable<T>, figure: (row: T) => number) => {
  let total = 0
  for (const row of rows) total += figure(row)
  return total
}

/** Whether one of the texts contains the word, ignoring case; true without a word. */
export const mentions = (word: string | undefined, ...texts: unknown[]) =>
  texts
    .join('\n')
    .toLowerCase()
    .includes((word ?? '').trim().toLowerCase())

export function without<T extends object, Name extends keyof T>(row: T, ...names: Name[]): Omit<T, Name> {
  const rest = { ...row }
  for (const name of names) delete rest[name]
  return rest
}

/** The named fields that aren't undefined. */
export const pick = <T extends object, Name extends keyof T & string>(fields: T, ...names: Name[]) =>
  Object.fromEntries(
    names.filter((name) => fields[name] !== undefined).map((name) => [name, fields[name]]),
  ) as Partial<Pick<T, Name>>
