/*
 * Takes one batch through its life: opened without a result, refused with wrong counts, completed,
 * sent again, and only then given a defect. The statistics are read before, during and after, to
 * show that a batch counts only once it has a result.
 */
import { beforeAll, expect, it } from 'vitest'
import { serveTests } from '../../../testService'

const { as } = serveTests(beforeAll)
const [boss, worker] = [as('13800000002'), as('13800000003')]

it('accepts one result per batch with matching counts, and defects only after it', async () => {
  const [product] = (await boss('GET', '/factory/products')).data.list
  const before = (await boss('GET', '/quality/stats')).data
  // The result and the passed quantity sent here must be ignored when a batch is opened.
  const opened = {
    product_id: product.id,
    check_type: 'outgoing',
    total_qty: 10,
    result: 'pass',
    pass_qty: 99,
  }
  const check = (await boss('POST', '/quality/checks', opened)).data
  expect(check).toMatchObject({ result: 'pending', pass_rate: null, pass_qty: null })
  expect((await boss('GET', '/quality/stats')).data).toEqual(before)

  const address = `/quality/checks/${check.id}`
  const defect = { check_id: check.id, defect_type: '缺角', qty: 9000 }
  expect((await boss('POST', '/quality/defects', defect)).status).toBe(400)
  // The first pair adds up to 10 but has a negative count, the second adds up to 9, and the third
  // adds up to 10 with fractions.
  for (const [pass_qty, defect_qty] of [
    [12, -2],
    [8, 1],
    [7.5, 2.5],
  ])
    expect((await boss('PUT', address, { pass_qty, defect_qty })).message).toBe('合格数+不良数必须等于10')
  const counts = { pass_qty: 8, defect_qty: 2, result: 'pass' }
  expect((await worker('PUT', address, counts)).status).toBe(403)
  expect((await boss('PUT', address, counts)).data).toMatchObject({ result: 'fail', pass_rate: 80 })
  // Sending the same counts again succeeds, while different ones conflict with the stored result.
  expect((await boss('PUT', address, counts)).data.result).toBe('fail')
  expect((await boss('PUT', address, { pass_qty: 10, defect_qty: 0 })).status).toBe(409)

  expect((await boss('POST', '/quality/defects', defect)).data.qty).toBe(9000)
  expect((await boss('GET', address)).data.defects).toHaveLength(1)
  const after = (await boss('GET', '/quality/stats')).data
  expect(after.total_checks).toBe(before.total_checks + 1)
  expect(after.top_defects[0]).toEqual({ defect_name: '缺角', count: 9000 })
})
