import { expect, it } from 'vitest'
import { NEW_ACCOUNT } from '../accounts'
import { anyKind, openDatabase } from '../database'
import { joinAccounts } from './joinedAccounts'

it('makes one book of two: the newer word of a day holds, and no category stands there twice', () => {
  const db = openDatabase(':memory:')
  const [here, there] = ['新', '旧'].map((nickname) => db.insert('account', { ...NEW_ACCOUNT, nickname }).id)
  const day = (user_id: number, work_date: string, status: string, created_at: string) =>
    db.insert(anyKind('work_day'), { user_id, work_date, status, created_at })
  day(there!, '2027-03-01', 'rest', '2027-03-01 08:00:00')
  day(here!, '2027-03-01', 'work', '2027-03-01 18:00:00')
  day(here!, '2027-03-02', 'work', '2027-03-02 08:00:00')
  day(there!, '2027-03-02', 'leave', '2027-03-02 18:00:00')
  const category = (user_id: number, name: string) =>
    db.insert(anyKind('book_category'), { user_id, name, type: 'expense' }).id as number
  const meals = category(there!, '餐饮')
  const spent = [category(here!, '餐饮'), category(here!, '油钱')]
  for (const category_id of spent) db.insert(anyKind('book_entry'), { user_id: here, category_id, fen: 1200 })

  joinAccounts(db, here!, there!)
  const own = { user_id: there }
  expect(db.find('work_day', own).map(({ work_date, status }) => [work_date, status])).toEqual([
    ['2027-03-01', 'work'],
    ['2027-03-02', 'leave'],
  ])
  expect(db.find('book_entry', own).map(({ category_id }) => category_id)).toEqual([meals, spent[1]])
  expect(db.find('book_category', own).map(({ name }) => name)).toEqual(['餐饮', '油钱'])
  expect([db.find('account').length, db.find('book_entry', { user_id: here })]).toEqual([1, []])
})
