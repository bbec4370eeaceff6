/*
 * Checks that a typed entry and a stored order with the same numbers give the same rounded total.
 */
import { expect, it } from 'vitest'
import { dealCalculation, dealTotal, newDeal } from './deal'
import { NO_TERMS } from '../settlement/terms'

it('rounds a total like the service, despite floating-point errors', () => {
  // The exact product is 100.005, so the half fen must round up.
  const deal = { ...newDeal(NO_TERMS), quantity: '3', unit_price: '33.335' }
  expect(dealTotal(deal)).toBe(100.01)
  const waiting = {
    id: 0,
    product_name: '旧货架',
    quantity: 3,
    unit: '个',
    unit_price: 33.335,
    total: 3 * 33.335,
  }
  expect(dealCalculation(waiting)).toEqual(['3个 × ¥33.335元', '¥100.01元'])
})
