/*
 * Checks how input for lent or handed-out tools becomes a request, and how the idempotency key
 * supplies a missing time.
 */
import { expect, it } from 'vitest'
import { emptyHandOut, handOutBody, toolEntry, wrongInHandOut } from './toolForms'

it('uses the time of the first attempt if none was entered, also in a retry', () => {
  // Month 2 is March. The key holds these milliseconds, and both conversions use local time, so
  // the test passes in any time zone.
  const first = new Date(2026, 2, 5, 14, 7, 9).getTime()
  const options = { idempotencyKey: `web-loan:${first}-ab12cd34` }
  expect(toolEntry({ loan_time: '' }, options, 'loan_time')).toEqual({
    loan_time: '2026-03-05 14:07:09',
    idempotency_key: options.idempotencyKey,
  })
  expect(toolEntry({ loan_time: '2026-03-01 08:30' }, options, 'loan_time').loan_time).toBe(
    '2026-03-01 08:30',
  )
  expect(toolEntry({ name: '冲床' }, options)).not.toHaveProperty('loan_time')
})

it('requires a name and a quantity above 0, and leaves out empty fields', () => {
  const typed = { ...emptyHandOut(), taker: '王芳' }
  for (const quantity of ['', '2把', '0'])
    expect(wrongInHandOut({ ...typed, quantity }, 'loan')).toEqual({
      taker: false,
      quantity: '借用人和数量必填',
    })
  // Stringifying drops undefined fields. Ids that weren't chosen turn from null into 0, and the
  // empty time stays for `toolEntry` to fill in.
  const body = JSON.stringify(handOutBody({ ...typed, quantity: '1.5' }, 'issue'))
  expect(body).toBe('{"product_id":0,"warehouse_id":0,"recipient":"王芳","quantity":1.5,"issue_time":""}')
})
