/*
 * Stores error reports and serves them to the console. A report leads to two writes: it adds or
 * updates the entry of that error, and it raises a tally for the current ten minutes. Entries hold
 * the state and the total of an error, but only its first and last time. The tallies tell how many
 * errors fell into an hour, day or week. Times are handled as text, so cutting a string yields its
 * ten minutes, day or month.
 */
import type { Api, ApiRequest } from '../../api'
import { addDays, minutesFromNow, mondayOf, now, today } from '../../clock'
import { definedOnly, oneOf, since } from '../../conditions'
import type { Database, Fields } from '../../database'
import { groupBy } from '../../../src/core/groupBy'
import { number, pick, plainText, sum, text } from '../../fields'
import { refuse } from '../../refusal'
import { requestedPage } from '../../resource'

declare module '../../database' {
  interface Kinds {
    fault: Fault
    fault_tally: FaultTally
  }
}

/** An error, with the number of times it occurred. */
export interface Fault {
  source: string
  component: string
  error_type: string
  error_message: string
  level: string
  stack_trace?: string
  url: string
  user_agent?: string
  request_id?: string
  diagnostic?: Fields
  occurrence_count: number
  first_seen: string
  last_seen: string
  resolved: 0 | 1
  resolution_note?: string
}

/** The number of errors within ten minutes. */
interface FaultTally {
  at: string
  count: number
}

const SOURCES = ['frontend', 'backend', 'agent', 'guardian']
const DIAGNOSTIC_FIELDS = `target buildMode buildId sourceDigest page arkWebVersion deviceModel osFullName
  displayVersion requestId endpoint httpStatus bridgeVersion sdkApiVersion`.split(/\s+/)

/** The ten minutes that a timestamp is in, such as "2027-01-31 08:0". */
const tenMinutesOf = (moment: string) => moment.slice(0, 15)

/** Adds errors to the count for the ten minutes in which they occurred. */
export function countFaults(db: Database, moment = now(), count = 1) {
  // Errors at 08:05 and 08:09 share the key ending in "08:0", so the second raises the count of
  // the first's row. An error at 08:10 starts a new row.
  const at = tenMinutesOf(moment)
  const tally = db.first('fault_tally', { at })
  if (tally) db.change('fault_tally', tally.id, { count: tally.count + count })
  else db.insert('fault_tally', { at, count })
}

/** Shortens a text sent by a device. */
const shorten = (value: unknown, longest = 200) => plainText(value).slice(0, longest)

/** Stores an error report. Anyone may send one. A resolved error is reopened when it occurs again. */
function report({ db, body }: ApiRequest) {
  const { error, extra } = body as { error?: Fields; extra?: Fields }
  // These four fields identify an error, as the search for a known one uses exactly them. They are
  // shortened before the search, so a message of more than 500 characters still matches its stored
  // form. An unknown source becomes `frontend`.
  const fault = {
    source: SOURCES.find((source) => source === extra?.source) ?? 'frontend',
    component: shorten(body.component, 100),
    error_type: shorten(error?.name, 100),
    error_message: shorten(error?.message, 500),
  }
  // Other diagnostic fields are dropped, and the values kept are stored as short texts.
  const diagnostic = Object.entries(pick((extra?.diagnostic ?? {}) as Fields, ...DIAGNOSTIC_FIELDS))
  // Overwritten at each occurrence, so an entry shows the circumstances of the latest one.
  // `resolved: 0` is what reopens it.
  const latest = {
    level: shorten(extra?.level, 20) || 'error',
    url: shorten(extra?.url),
    user_agent: shorten(extra?.userAgent),
    request_id: shorten(extra?.requestId, 128),
    diagnostic: Object.fromEntries(diagnostic.map(([field, value]) => [field, shorten(value)])),
    last_seen: now(),
    resolved: 0 as const,
  }
  const known = db.first('fault', fault)
  if (known) db.change('fault', known.id, { ...latest, occurrence_count: known.occurrence_count + 1 })
  else db.insert('fault', { ...fault, ...latest, occurrence_count: 1, first_seen: now() })
  countFaults(db)
}

const weekStart = () => mondayOf(today())

/**
 * The values are functions, because the day changes while the service runs. A month is a prefix
 * such as "2027-01", which sorts before each of its days.
 */
const SINCE = new Map([
  ['today', today],
  ['week', weekStart],
  ['month', () => today().slice(0, 7)],
])

function stats({ db }: ApiRequest) {
  // Adds up tallies, not entries: an error that occurred five times counts as five.
  const countSince = (moment: string) => db.sum('fault_tally', { at: since(moment) }, 'count')
  // Offsets run from -6 to 0, so the oldest day comes first and today last.
  const days = Array.from({ length: 7 }, (_, index) => addDays(today(), index - 6))
  const ofDay = groupBy(db.find('fault_tally', { at: since(days[0]!) }), ({ at }) => at.slice(0, 10))
  const types = groupBy(db.find('fault'), ({ error_type }) => error_type)
  const byType = Array.from(types, ([error_type, faults]) => ({
    error_type,
    error_count: faults.length,
    total_occurrences: sum(faults, ({ occurrence_count }) => occurrence_count),
  }))
  // `recentHour` starts with a whole ten minutes: at 09:37 it counts from 08:30. `errorCount` is
  // the number of error types, whereas `pending` and `resolved` count entries.
  return {
    today_count: countSince(today()),
    week_count: countSince(weekStart()),
    recentHour: countSince(tenMinutesOf(minutesFromNow(-60))),
    pending: db.count('fault', { resolved: 0 }),
    resolved: db.count('fault', { resolved: 1 }),
    errorCount: byType.length,
    totalOccurrences: sum(byType, ({ total_occurrences }) => total_occurrences),
    dailyTrend: days.map((date) => ({ date, error_count: sum(ofDay.get(date) ?? [], ({ count }) => count) })),
    byType: byType.sort((one, other) => other.total_occurrences - one.total_occurrences),
  }
}

function list({ db, query }: ApiRequest) {
  const { level, source, time = '', resolved, search } = query
  // An unknown or missing `time` gives undefined, so the list isn't limited by time.
  const first = SINCE.get(time)?.()
  // Levels are stored as they were sent, so a search for warnings has to cover both spellings.
  const where = {
    level: level === 'warning' ? oneOf(['warning', 'warn']) : level || undefined,
    source: source || undefined,
    last_seen: first && since(first),
    resolved: resolved ? (Number(resolved) as 0 | 1) : undefined,
  }
  return db.page('fault', definedOnly(where), {
    ...requestedPage({ ...query, search }, 20),
    newest: 'last_seen',
    searched: ['error_message', 'error_type', 'component'],
  })
}

function resolve(db: Database, ids: unknown[], note?: string) {
  // Looks up all errors before changing the first, so an unknown id refuses the whole request and
  // nothing is resolved. An id that isn't a number becomes 0.
  const faults = ids.map((id) => db.get('fault', number(id) || 0) ?? refuse('错误记录不存在', 404))
  // Without a note the field is left out, which keeps an earlier note.
  const changes = { resolved: 1 as const, ...(note && { resolution_note: note }) }
  return faults.map(({ id }) => db.change('fault', id, changes))
}

/** Health check and error reports. */
export function addFaultRoutes(api: Api) {
  api.get('/health', () => ({ status: 'ok' }), { open: true })
  api.post('/logs/report', report, { open: true })
  api.get('/logs/stats', stats)
  api.get('/logs/list', list)
  api.put('/logs/resolve', ({ db, body }) => resolve(db, [body.id], text(body.note, 'note'))[0])
  api.post('/logs/batch-resolve', ({ db, body }) => {
    const ids = Array.isArray(body.ids) && body.ids.length ? body.ids : refuse('请选择错误记录')
    return { count: resolve(db, ids).length }
  })
}
