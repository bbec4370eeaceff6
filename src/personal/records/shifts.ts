import { serviceNow } from '@/core/clock'
import { httpClient } from '@/core/http/client'
import { localStore } from '@/platform/device/storage'

/** A shift as the worker has defined it. */
export interface ShiftDefinition {
  /** Stored in the `shift` field of records. */
  code: string
  name: string
  /** H:mm or HH:mm */
  start: string
  /** If it isn't later than the start, the shift ends on the next day. */
  end: string
}

const KEY = 'tlx_shift_config_v1'
const MAX_SHIFTS = 3
const TIME_OF_DAY = /^([01]?\d|2[0-3]):[0-5]\d$/

export const defaultShiftDefinitions: readonly Readonly<ShiftDefinition>[] = Object.freeze([
  Object.freeze({ code: 'day', name: '白班', start: '07:00', end: '19:00' }),
  Object.freeze({ code: 'night', name: '夜班', start: '19:00', end: '07:00' }),
])

const timeOr = (time: unknown, otherwise: string) =>
  TIME_OF_DAY.test(String(time)) ? String(time) : otherwise

/** Repairs stored shifts field by field. Without any named shift, the default shifts are returned. */
function normalizeShiftDefinitions(stored: unknown): ShiftDefinition[] {
  const shifts = (Array.isArray(stored) ? stored : [])
    .map((entry: Partial<Record<keyof ShiftDefinition, unknown>> | null) => {
      const name = String(entry?.name ?? '').trim()
      const code = typeof entry?.code === 'string' ? entry.code.trim() : ''
      return {
        code: code || name,
        name,
        start: timeOr(entry?.start, '07:00'),
        end: timeOr(entry?.end, '19:00'),
      }
    })
    .filter((shift) => shift.name)
  return shifts.length ? shifts : defaultShiftDefinitions.map((shift) => ({ ...shift }))
}

/** The shifts stored on this device, or the default ones. */
export const loadShiftDefinitions = () => normalizeShiftDefinitions(localStore.getJson(KEY))

/** Stores at most three shifts, and returns them. */
export function saveShiftDefinitions(list: unknown): ShiftDefinition[] {
  const shifts = normalizeShiftDefinitions(list).slice(0, MAX_SHIFTS)
  localStore.setJson(KEY, shifts)
  return shifts
}

function shiftTimeMinutes(time: string): number {
  const [hours = 0, minutes = 0] = time.split(':').map((part) => Number(part) || 0)
  return hours * 60 + minutes
}

function contains({ start, end }: ShiftDefinition, minute: number): boolean {
  const [from, to] = [shiftTimeMinutes(start), shiftTimeMinutes(end)]
  return from <= to ? minute >= from && minute < to : minute >= from || minute < to
}

/** The code of the first shift that contains the time (now by default), or else of the first in the list. */
export function resolveShiftByTime(moment?: unknown): string {
  const time = moment instanceof Date && !Number.isNaN(moment.getTime()) ? moment : new Date(serviceNow())
  const minute = time.getHours() * 60 + time.getMinutes()
  const shifts = loadShiftDefinitions()
  return (shifts.find((shift) => contains(shift, minute)) ?? shifts[0])?.code ?? 'day'
}

export function formatShiftRange(shift?: Pick<ShiftDefinition, 'start' | 'end'> | null): string {
  if (!shift) return ''
  const overnight = shiftTimeMinutes(shift.end) <= shiftTimeMinutes(shift.start)
  return `${shift.start}–${overnight ? '次日' : ''}${shift.end}`
}

/** The user's permanent number, if assigned. */
export interface IdInfo {
  has_id: boolean
  permanent_id: string | null
}

export const fetchIdInfo = () => httpClient.get<IdInfo>('/id/info')
