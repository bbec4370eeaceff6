/*
 * Checks how chosen or typed settings become stored values: which switches a production mode
 * changes, and which texts pass as numbers.
 */
import { expect, it } from 'vitest'
import { plainBonus, productionModeChange, wrongAttendanceDays } from './configSwitches'

it('turns off only the quality functions when work orders are enabled', () => {
  const dispatch = { production_mode: 'dispatch', dispatch_enabled: '1' }
  expect(productionModeChange({ quality_enabled: '1', rework_enabled: '1' }, 'dispatch')).toEqual({
    ...dispatch,
    quality_enabled: '0',
    rework_enabled: '0',
  })
  // Quality is already off here, so it is left out of the changes to save.
  expect(productionModeChange({ quality_enabled: '0' }, 'dispatch')).toEqual(dispatch)
  expect(productionModeChange({ quality_enabled: '1' }, 'active')).toEqual({
    production_mode: 'active',
    dispatch_enabled: '0',
  })
})

it.each([
  ['1', true],
  ['31', true],
  ['0', false],
  ['32', false],
  ['26.5', false],
  ['', false],
])('accepts "%s" days for full attendance: %s', (text, fits) => {
  // "26.5" and the empty text fail the digits-only pattern and count as 0 days, below the minimum
  // of 1.
  expect(!wrongAttendanceDays(text)).toBe(fits)
})

it.each([
  ['050', '50'],
  ['', '0'],
  ['-1', undefined],
  ['很多', undefined],
])('stores a bonus of "%s" as %s', (text, stored) => {
  expect(plainBonus(text)).toBe(stored)
})
