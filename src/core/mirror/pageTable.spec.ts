/*
 * Runs a table in local storage through writes from two windows, the move out of the old single
 * text, and storage that is full. Calls of `pageTable(TABLE)` act as separate windows: each has
 * its own memory of refused rows, and they share only local storage, which is emptied before each
 * test. Each test ends with a new table to see what a later page would find.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pageTable } from './pageTable'

const TABLE = 'tlx-outbox-v1:7_f3:sync_outbox'
const row = (key: string, status = 'pending') => ({ _pk: key, status, createdAt: 1 })
const keysIn = (rows: { _pk: string }[]) => rows.map(({ _pk }) => _pk).sort()

beforeEach(() => localStorage.clear())

it('keeps all rows when two windows write at once', () => {
  const [one, other] = [pageTable(TABLE), pageTable(TABLE)]
  // Two-digit numbers, k10 to k89, make text order equal creation order, which `keysIn` needs as
  // it sorts.
  const keys = Array.from({ length: 80 }, (_, index) => `k${index + 10}`)
  for (const [index, key] of keys.entries()) (index % 2 ? one : other).upsert(row(key))
  expect(keysIn(one.list())).toEqual(keys)
  expect(one.delete('k10')).toBe(true)
  expect([other.get('k10'), other.delete('k10')]).toEqual([undefined, false])
  expect(keysIn(pageTable(TABLE).list())).toEqual(keys.slice(1))
})

it('reads rows that earlier versions stored in one text, except those deleted since', () => {
  localStorage.setItem(TABLE, JSON.stringify({ a: row('a'), b: row('b'), damaged: null }))
  const table = pageTable(TABLE)
  expect(table.get('b')).toEqual(row('b'))
  table.upsert(row('a', 'failed'))
  table.delete('b')
  expect(pageTable(TABLE).list()).toEqual([row('a', 'failed')])
  expect(localStorage.getItem(TABLE)).toBeNull()
})

it('leaves old rows in their place while the storage is full', () => {
  localStorage.setItem(TABLE, JSON.stringify({ a: row('a'), b: row('b') }))
  const roomy = localStorage
  const full = new Proxy(roomy, {
    get: (_, name) => (key: string, value: string) => {
      // The old text can still be written, so it shrinks when a row is deleted although no row can
      // move out.
      if (name === 'setItem' && key !== TABLE) throw new DOMException('full', 'QuotaExceededError')
      return (roomy[name as 'setItem'] as (...args: string[]) => unknown)(key, value)
    },
  })
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.stubGlobal('localStorage', full)
  const table = pageTable(TABLE)
  expect(keysIn(table.list())).toEqual(['a', 'b'])
  expect(table.delete('a')).toBe(true)
  expect(table.upsert(row('new'))).toBe(false)
  vi.unstubAllGlobals()
  // `new` is gone because the refused row was only in the first table's memory.
  expect(keysIn(pageTable(TABLE).list())).toEqual(['b'])
})
