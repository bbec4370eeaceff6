/*
 * Draws all labels with a single `labelDrawer`, so that they share its stored codes.
 */
import { expect, it } from 'vitest'
import { labelDrawer } from './labels'

it('draws different codes for a product and a work order with the same id, and skips a code that is too long', () => {
  const labels = [
    { kind: 'product' as const, id: 5 },
    { kind: 'dispatch' as const, id: 5 },
    { kind: 'product' as const, id: '5', title: '再印一张' },
    { kind: 'product' as const, id: 'x'.repeat(300) },
  ].map(labelDrawer())
  expect(labels.map(({ text, dim }) => [text, dim])).toEqual([
    ['TLX:P:5', 116],
    ['TLX:W:5', 116],
    ['TLX:P:5', 116],
    ['内容过长无法生成', 1],
  ])
  // The ids 5 and '5' give the same text and therefore the same code, whatever the title is.
  expect(labels[2]!.path).toBe(labels[0]!.path)
  expect(labels[1]!.path).not.toBe(labels[0]!.path)
})
