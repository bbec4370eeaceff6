/*
 * The two tests cover the two sides of a person's data: what the export route returns, and what is
 * left after the account is removed. The first goes through a test service, signed in as a worker.
 * The second skips the routes and calls forgetPerson directly on an in-memory database that it
 * fills itself.
 */
import { expect, it } from 'vitest'
import { NEW_ACCOUNT, openSession } from '../accounts'
import { anyKind, openDatabase } from '../database'
import { createTestService } from '../testService'
import { forgetPerson } from './personalData'

it('exports all data about a person, without passwords and tokens', async () => {
  const service = createTestService()
  const worker = await service.as('13800000001')
  const { data } = await worker('GET', '/independent/export-personal-data')
  expect(data).toMatchObject({
    account: { nickname: '林小满' },
    work_record: expect.arrayContaining([expect.objectContaining({ product_name: '法兰盘钻孔' })]),
    output: expect.arrayContaining([expect.objectContaining({ product_name: '冲压垫片' })]),
  })
  // The quotes limit the first pattern to a key of exactly that name, while "token" may appear
  // nowhere, not even inside another key such as token_hash.
  expect(JSON.stringify(data)).not.toMatch(/"password"|token/)
  // Searching the serialized text finds user_id at any depth, so a single row of someone else, in
  // whatever list, makes the sets differ.
  const owners = [...JSON.stringify(data).matchAll(/"user_id":(\d+)/g)].map(([, id]) => Number(id))
  expect(new Set(owners)).toEqual(new Set([data.account.id]))
  service.close()
})

it('keeps the wages of a deleted account, but no personal data', () => {
  const db = openDatabase(':memory:')
  const { id: user_id } = db.insert('account', { ...NEW_ACCOUNT, nickname: '小钱', phone: '13911112222' })
  db.insert(anyKind('work_record'), { user_id, amount_cents: 12300 })
  db.insert(anyKind('work_place'), { user_id, name: '东城工地', contact: '许师傅' })
  db.insert(anyKind('memo'), { user_id, content: '小钱的备忘' })
  for (const kind of ['salary', 'exit'])
    db.insert(anyKind(kind), { user_id, name: '小钱', phone: '13911112222' })
  openSession(db, user_id, { device_name: '小钱的手机' })
  forgetPerson(db, user_id)
  expect(db.find('work_record', { user_id })).toMatchObject([{ amount_cents: 12300 }])
  expect(db.find('work_place', { user_id })).toMatchObject([{ name: '东城工地', contact: '' }])
  for (const kind of ['salary', 'exit'])
    expect(db.find(anyKind(kind), { user_id })).toMatchObject([{ name: '小钱', phone: null }])
  expect([db.find('account'), db.find('memo'), db.find('session')]).toEqual([[], [], []])
})
