import { addDays, lastMonths, today } from '../clock'
import type { Database, Kind, Kinds, Row } from '../database'
import { seededNumbers } from './steadyNumbers'

/** The working days of the demonstration factory's last two months, and functions for adding data to them. */
export function chronicle(db: Database, factoryId: number) {
  const now = new Date()
  const minute = now.getHours() * 60 + now.getMinutes()
  const lastMonth = lastMonths(2)[0]!
  const start = [`${lastMonth}-01`, addDays(today(), -60)].sort()[0]!
  const days: string[] = []
  for (let day = start; day <= today(); day = addDays(day, 1))
    if (new Date(`${day}T12:00:00`).getDay() !== 0 || day === today()) days.push(day)
  const first = `${days[0]} 08:00:00`
  /** Whether a time has passed, given in minutes after midnight. Nothing may happen in the future. */
  const isPast = (day: string, minutes: number) => day < today() || minutes <= minute
  return {
    db,
    factoryId,
    between: seededNumbers(2027),
    lastMonth,
    days,
    first,
    isPast,
    /** The timestamp of a day at this number of minutes after midnight. */
    at: (day: string, minutes: number) =>
      `${day} ${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}:00`,
    /**
     * The given minute of the day, or the current one if that hasn't passed yet: the first screens always
     * need some work of today.
     */
    byNow: (day: string, minutes: number) => (isPast(day, minutes) ? minutes : minute),
    /** Adds a row to the factory, by default created on the first day. */
    add: <K extends Kind>(kind: K, fields: Kinds[K] & { created_at?: string }): Row<Kinds[K]> =>
      db.insert(kind, { factory_id: factoryId, created_at: first, ...fields }),
  }
}
export type Chronicle = ReturnType<typeof chronicle>
