/*
 * Tests tutorials, reporting work by product name and the manager's first step through the
 * service's HTTP interface. The helpers follow the order a client needs: list the scopes, fetch
 * the catalogue of one, start a session with its tutorial key, then complete steps and read the
 * progress. Each test gets a fresh service, so accounts and sessions from one can't affect the
 * next.
 */
import { afterEach, expect, it } from 'vitest'
import { today } from '../../clock'
import type { Fields } from '../../database'
import { type TestRequest, createTestService } from '../../testService'

/**
 * Reassigned after each test, so helpers and tests must read this variable when they run and not
 * keep an older service.
 */
let service = createTestService()
afterEach(() => {
  service.close()
  service = createTestService()
})

/** Starts the tutorial for this scope; by default, the first that the service offers. */
async function begin(request: TestRequest, scope?: Fields) {
  // Without a scope type, the endpoint lists the scopes. The second request names one and gets the
  // catalogue with the tutorial key, which starting a session requires.
  const { scopes } = (await request('GET', '/tutorials/catalog')).data
  const { scope_type, scope_id } = scope ?? scopes[0]
  const query = `scope_type=${String(scope_type)}&scope_id=${String(scope_id)}`
  const { tutorial_key } = (await request('GET', `/tutorials/catalog?${query}`)).data.catalog
  const body = { scope_type, scope_id, tutorial_key, mode: 'live', mode_confirmed: true }
  return (await request('POST', '/tutorial/sessions', body)).data
}
const complete = (request: TestRequest, id: number, step: string) =>
  request('POST', `/tutorial/sessions/${id}/steps/${step}/complete`)
const progress = async (request: TestRequest, id: number) => {
  const { session, steps } = (await request('GET', `/tutorial/sessions/${id}`)).data
  // Turns the list of steps into an object by key, so that a test can name just the steps it is
  // about.
  return { ...session, steps: Object.fromEntries(steps.map((step: Fields) => [step.step_key, step.status])) }
}

it('completes a step only when its data exists, and names what is missing', async () => {
  const phone = '13912345678'
  const sms_code = await service.smsCode(phone, 'register')
  const form = { username: '新人', phone, password: 'abcd1234', sms_code, salary_type: 'piece' }
  await service.request('POST', '/independent/register', form)
  const request = await service.as(phone, 'abcd1234')
  const { session } = await begin(request)
  // The prerequisite pick-work-mode is still open, so the request is refused before the check for
  // a product runs.
  const early = await complete(request, session.id, 'create-personal-product')
  expect([early.status, early.message]).toEqual([400, '请先完成前面的步骤'])

  await complete(request, session.id, 'welcome')
  // Passes the live check because the registration form above already set a salary type.
  await complete(request, session.id, 'pick-work-mode')
  const missing = await complete(request, session.id, 'create-personal-product')
  expect([missing.status, missing.message]).toEqual([400, '还没有添加个人产品'])
  // The failed step stays current, and its failure is stored although the response was an error.
  expect(await progress(request, session.id)).toMatchObject({
    current_step: 'create-personal-product',
    steps: { welcome: 'completed', 'create-personal-product': 'failed' },
  })

  const product = { product_name: '安装', unit: '件', price: 5 }
  const { id: product_id } = (await request('POST', '/independent/products', product)).data
  await complete(request, session.id, 'create-personal-product')
  await request('POST', '/independent/records', { product_id, quantity: 2, work_date: today() })
  await complete(request, session.id, 'open-personal-record')
  // The last step leaves nothing open, which completes the session and empties the current step.
  expect(await progress(request, session.id)).toMatchObject({ status: 'completed', current_step: '' })
  // Starting again continues the same session.
  expect((await begin(request)).session.id).toBe(session.id)
})

it("refuses access to other users' tutorials, and needs consent to use real data", async () => {
  const boss = await service.as('13800000002')
  const worker = await service.as('13800000003')
  const { session, catalog } = await begin(boss)
  // Another user's session is answered like one that doesn't exist, both when reading it and when
  // completing a step.
  expect((await worker('GET', `/tutorial/sessions/${session.id}`)).status).toBe(404)
  expect((await complete(worker, session.id, 'factory-ready')).status).toBe(404)
  // This scope isn't among the worker's own, so it is refused before any catalogue is returned.
  expect((await worker('GET', '/tutorials/catalog?scope_type=personal&scope_id=1')).status).toBe(403)
  const { scope_type, scope_id, tutorial_key } = catalog
  // Everything is valid except that mode_confirmed is left out, so the 400 can only come from the
  // missing consent.
  const refused = await boss('POST', '/tutorial/sessions', {
    scope_type,
    scope_id,
    tutorial_key,
    mode: 'live',
  })
  expect(refused.status).toBe(400)
})

it('records work by product name, and refuses unknown products', async () => {
  const worker = await service.as('13800000003')
  const { list } = (await worker('GET', '/factory/products')).data
  const isWeighed = ({ price_mode }: Fields) => price_mode === 'per_weight'
  const { name, unit } = list.find((product: Fields) => !isWeighed(product))
  // The unit defaults to the product's own, so each call below differs from the accepted one in a
  // single respect.
  const report = (product_name: string, reportedUnit = unit) =>
    worker('POST', '/factory/records', { product_name, quantity: 3, unit: reportedUnit })
  expect((await report(name)).data).toMatchObject({ product_name: name, quantity: 3 })
  expect((await report(name, '千克')).status).toBe(400)
  expect((await report('没有的产品')).message).toContain('没有找到产品')
  expect((await report(list.find(isWeighed).name, '千克')).message).toContain('报 工')
})

it('lets a manager without teams continue once people have joined', async () => {
  const phone = '13912345679'
  const sms_code = await service.smsCode(phone, 'register')
  const form = { name: '老陈', factory_name: '小作坊', phone, password: 'abcd1234', sms_code }
  await service.request('POST', '/factory/register', form)
  const boss = await service.as(phone, 'abcd1234')
  const hire = (fields: Fields) => boss('POST', '/factory/staff', { password: 'abcd1234', ...fields })
  const { id } = (await hire({ name: '小厂长', phone: '13912345670' })).data
  // Hired people don't start as managers here; the role is set before signing in, since it decides
  // which tutorial the scope offers.
  await boss('PUT', `/factory/staff/${id}`, { factory_role: 'manager' })
  const manager = await service.as('13912345670', 'abcd1234')
  const { session } = await begin(manager)
  // The factory has two accounts, but the step leaves out the manager by id and the boss by role,
  // which gives a count of zero.
  expect((await complete(manager, session.id, 'team-ready')).message).toContain('还没有班组，也没有员工加入')
  // One more person makes that count 1, which is enough without any team.
  await hire({ name: '小工' })
  expect((await complete(manager, session.id, 'team-ready')).status).toBe(200)
})
