/*
 * Checks the short counts and the geometry of the year's bars, using a fake pen that records its
 * calls.
 */
import { expect, it, vi } from 'vitest'
import { shortCount } from './shortCount'
import { drawYearBars } from './yearBars'

it.each([
  [9999, '10.0千'],
  [12345, '1.2万'],
  [999.6, '1000'],
  ['1500个', '1.5千'],
  ['无', '0'],
  [undefined, '0'],
])('shortens %j to %s', (count, text) => {
  expect(shortCount(count)).toBe(text)
})

it('draws the bars of a year in proportion to the best month', () => {
  const pen = {
    fillRect: vi.fn(),
    fillText: vi.fn(),
    clearRect() {},
    beginPath() {},
    moveTo() {},
    lineTo() {},
    stroke() {},
  }
  const canvas = { width: 360, height: 240, getContext: () => pen } as unknown as HTMLCanvasElement
  drawYearBars(canvas, [25, ...Array<number>(10).fill(0), 50])
  const bars = pen.fillRect.mock.calls as [left: number, top: number, width: number, height: number][]
  expect(bars.map(([, , , height]) => height)).toEqual([80, ...Array<number>(10).fill(0), 160])
  // Bars are (360 - 60) / 12 - 8 = 17 wide in steps of 25, and the best one spans 210 up to 50.
  expect(bars[11]).toEqual([50 + 11 * 25, 50, 17, 160])
  expect(pen.fillText.mock.calls.map(([text]) => text as string)).toEqual(
    Array.from({ length: 12 }, (_, month) => `${month + 1}月`),
  )
})
