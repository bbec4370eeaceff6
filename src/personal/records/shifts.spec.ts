/*
 * Checks how shifts are loaded, repaired and saved, which shift a time belongs to, and how shifts
 * are labelled. The tests go through real local storage, either by writing raw text to it or by
 * saving shifts first, and then look at what the loading functions make of it.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { shiftEmoji, shiftLabel } from './shiftLabels'
import { formatShiftRange, loadShiftDefinitions, resolveShiftByTime, saveShiftDefinitions } from './shifts'

/**
 * Must equal the key used in the shifts module, which doesn't export it.
 */
const KEY = 'tlx_shift_config_v1'
/**
 * Written out here and not imported, so that a changed default makes the tests fail.
 */
const defaultShifts = [
  { code: 'day', name: '白班', start: '07:00', end: '19:00' },
  { code: 'night', name: '夜班', start: '19:00', end: '07:00' },
]
/**
 * A date and time without a zone is parsed as local time, which matches the local hours read when
 * resolving a shift.
 */
const at = (time: string) => new Date(`2026-05-06T${time}`)

beforeEach(() => localStorage.clear())

describe('the list of shifts', () => {
  it.each([
    ['nothing', null],
    ['no JSON', '[{'],
    ['no list', '{"name":"早班"}'],
    ['only nameless shifts', '[{"name":"  ","code":"x"},null]'],
  ])('has the default shifts when storage holds %s', (_, stored) => {
    if (stored) localStorage.setItem(KEY, stored)
    expect(loadShiftDefinitions()).toEqual(defaultShifts)
    // Falling back to the defaults must not overwrite what is stored.
    expect(localStorage.getItem(KEY)).toBe(stored)
  })

  it('repairs a stored shift field by field', () => {
    // The missing code is taken from the trimmed name, the one-digit hour is accepted, and the
    // impossible end is replaced by 19:00.
    localStorage.setItem(KEY, JSON.stringify([{ name: ' 早班 ', start: '6:30', end: '25:00' }]))
    expect(loadShiftDefinitions()).toEqual([{ code: '早班', name: '早班', start: '6:30', end: '19:00' }])
  })

  it('stores at most three shifts', () => {
    const savedShifts = saveShiftDefinitions(['a', 'b', 'c', 'd'].map((name) => ({ name })))
    expect(savedShifts.map(({ name }) => name)).toEqual(['a', 'b', 'c'])
    expect(loadShiftDefinitions()).toEqual(savedShifts)
  })

  it('returns copies of the default shifts', () => {
    // Changes a loaded shift and loads again, which would reveal a shared object.
    loadShiftDefinitions()[0]!.name = '改'
    expect(loadShiftDefinitions()).toEqual(defaultShifts)
  })
})

describe('the shift at a time of day', () => {
  // The start belongs to a shift and the end doesn't, so 19:00 is already night. The night shift
  // wraps around midnight and therefore includes 00:00.
  it.each([
    ['06:59', 'night'],
    ['07:00', 'day'],
    ['18:59', 'day'],
    ['19:00', 'night'],
    ['00:00', 'night'],
  ])('%s is in the %s shift', (time, shift) => expect(resolveShiftByTime(at(time))).toBe(shift))

  it('is the first shift that contains the time, otherwise the first of the list', () => {
    // Without codes, the names serve as codes. 11:00 lies in both 早 and 中 and goes to the earlier
    // entry; 22:00 lies in none, so the first entry is used.
    saveShiftDefinitions([
      { name: '空', start: '08:00', end: '08:00' },
      { name: '早', start: '06:00', end: '12:00' },
      { name: '中', start: '10:00', end: '18:00' },
    ])
    expect(['08:00', '11:00', '17:00', '22:00'].map((time) => resolveShiftByTime(at(time)))).toEqual([
      '早',
      '早',
      '中',
      '空',
    ])
  })

  it.each([
    ['08:00', '17:30', '08:00–17:30'],
    ['19:00', '07:00', '19:00–次日07:00'],
    ['08:00', '08:00', '08:00–次日08:00'],
  ])('shows %s to %s as %s', (start, end, text) => expect(formatShiftRange({ start, end })).toBe(text))
})

// "constructor" exists on every plain object, so it checks that only the table's own keys count.
// Blank text isn't treated as a missing value and gets the general label.
it.each([
  ['day', '白班', '☀️'],
  [' overtime ', '加班', '🔥'],
  ['night', '夜班', '🌙'],
  ['小夜班', '小夜班', ''],
  ['late', '班次', ''],
  ['constructor', '班次', ''],
  ['  ', '班次', ''],
  ['', '', ''],
  [null, '', ''],
])('labels the shift %j as %j', (shift, label, emoji) => {
  expect([shiftLabel(shift), shiftEmoji(shift)]).toEqual([label, emoji])
})
