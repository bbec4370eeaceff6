import { MAX_TEXT_LENGTHS, type TextKind } from '../src/core/format/textLengths'
import { wholeFen } from '../src/core/format/typedNumber'
import { withoutUnseen } from '../src/core/format/unseen'
import { addDays, minutesFromNow, today } from './clock'
import type { Fields } from './database'
import { refuse } from './refusal'

export { wholeFen }

/** A text as it stands somewhere already, or as a machine tells it, trimmed; anything that is no text or number is empty. */
export const plain = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

/** A typed text: nothing that was typed is cut, and what is too long refused. */
export function text(value: unknown, kind: TextKind = 'text') {
  const [typed, longest] = [withoutUnseen(plain(value)), MAX_TEXT_LENGTHS[kind]]
  return typed.length > longest ? refuse(`内容太长：最多 ${longest} 字，现在 ${typed.length} 字`) : typed
}

/** The same of what a row needn't have: nothing stays nothing. */
export const textOrNone = (value: unknown, kind?: TextKind) =>
  value === undefined || value === null ? value : text(value, kind)

/** The one of these words that was sent, or else the first. */
export const wordAsked = <Word extends string>(value: unknown, usual: Word, ...others: Word[]): Word =>
  others.find((word) => word === plain(value)) ?? usual

/** A finite number, also from numeric text; NaN for anything else, an empty text included. */
export function number(value: unknown) {
  const read = Number(plain(value) || Number.NaN)
  return Number.isFinite(read) ? read : Number.NaN
}

/** A flag as clients send it: true, 1 or "1". */
export const flag = (value: unknown) => value === true || value === 1 || value === '1'

export const isMonth = (value: string) => /^\d{4}-(0[1-9]|1[0-2])$/.test(value)

export const isDay = (value: string) => /^\d{4}-\d{2}-\d{2}$/.test(value) && addDays(value, 0) === value

/** The month asked for as {month "YYYY-MM"} or {year, month}; this month when none is given. */
export function monthAsked({ year, month = '' }: Record<string, string>) {
  const asked = year ? `${year}-${month.padStart(2, '0')}` : month || today().slice(0, 7)
  return isMonth(asked) ? asked : refuse('月份不正确')
}

/** A day as "YYYY-MM-DD"; an empty field is the fallback. */
export function dayAsked(value: unknown, fallback = today()) {
  const day = plain(value).slice(0, 10)
  return !day ? fallback : isDay(day) ? day : refuse('日期不正确')
}

/** The same for what has happened: no day to come. */
export function pastDayAsked(value: unknown, fallback = today()) {
  const day = dayAsked(value, fallback)
  return day > today() ? refuse('日期不能晚于今天') : day
}

/** A day and a time as "YYYY-MM-DD HH:mm:ss"; a day alone takes the time of the moment that is `usual`. */
export function momentAsked(value: unknown, usual = '', demand = '日期不正确') {
  const [, day = '', time = usual.slice(11)] =
    /^(\S{10})(?:[ T]((?:[01]\d|2[0-3])(?::[0-5]\d){1,2}))?$/.exec(plain(value)) ?? []
  return isDay(day) && time ? `${day} ${time.padEnd(8, ':00')}` : refuse(demand)
}

/** The texts of whatever was sent as a list. */
export const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.map((each: unknown) => text(each)) : []

/** The records among whatever was sent as a list. */
export const listOf = (value: unknown): Fields[] =>
  Array.isArray(value) ? value.filter((item) => item !== null && typeof item === 'object') : []

/**
 * A day that work can have been done on. For the last hour of a day the next one is let through: a phone whose clock
 * runs a little fast must not lose the entry made just before midnight.
 */
export function workDay(value: unknown) {
  const day = plain(value)
  if (!isDay(day) || day < '2000') refuse('日期不正确')
  if (day > minutesFromNow(60).slice(0, 10)) refuse('不能选择未来时间')
  return day
}

/** Yuan as clients show it: "12.50". */
export const yuan = (fen: number) => (fen / 100).toFixed(2)

/** Yuan as whole fen; what is no number counts as nothing. */
export const fenOf = (value: unknown) => wholeFen((number(value) || 0) * 100)

/** A quantity free of the noise that adding up binary fractions leaves. */
export const roundQuantity = (quantity: number) => Math.round(quantity * 10_000) / 10_000

export const MOST_FEN = 100_000_000

/** An amount above 0 in whole fen. */
export function amountFen(value: unknown, demand: string, most = MOST_FEN) {
  const fen = number(value)
  if (fen > most) refuse(`金额太大：最多 ${most / 1_000_000} 万元`)
  return Number.isInteger(fen) && fen > 0 ? fen : refuse(demand)
}

/** An amount typed in yuan, as whole fen above 0. */
export const typedFen = (value: unknown, demand: string) => amountFen(fenOf(value), demand)

export const sum = <T>(rows: Iterable<T>, figure: (row: T) => number) => {
  let total = 0
  for (const row of rows) total += figure(row)
  return total
}

/** Whether one of the texts holds the searched word, whatever the case of its letters. */
export const mentions = (word: string | undefined, ...texts: unknown[]) =>
  texts
    .join('\n')
    .toLowerCase()
    .includes((word ?? '').trim().toLowerCase())

/** A copy that lacks the named fields. */
export function without<T extends object, Name extends keyof T>(row: T, ...names: Name[]): Omit<T, Name> {
  const rest = { ...row }
  for (const name of names) delete rest[name]
  return rest
}

/** Only the named fields, as far as they are there. */
export const pick = <T extends object, Name extends keyof T & string>(fields: T, ...names: Name[]) =>
  Object.fromEntries(
    names.filter((name) => fields[name] !== undefined).map((name) => [name, fields[name]]),
  ) as Partial<Pick<T, Name>>
