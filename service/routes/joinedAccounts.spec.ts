/*
 * Runs the account merge against a new in-memory database in each test and checks what the
 * remaining account holds afterwards. The tests insert rows for two or more accounts, call
 * `joinAccounts` with the account to give up first and the one to keep second, then read the
 * tables back. Between them they cover rows that collide, pay terms with a start date, profile
 * values that are combined, links to other people, and the refusal for factory members.
 */
import { expect, it } from 'vitest'
import { changeAccount, NEW_ACCOUNT } from '../accounts'
import { anyKind, openDatabase } from '../database'
import { earningsOf, total } from '../earnings'
import { joinFamily } from './family'
import { joinAccounts } from './joinedAccounts'

it('keeps the latest mark of a day and merges equal categories', () => {
  const db = openDatabase(':memory:')
  const [from, to] = ['新', '旧'].map((nickname) => db.insert('account', { ...NEW_ACCOUNT, nickname }).id)
  const day = (user_id: number, work_date: string, status: string, created_at: string) =>
    db.insert(anyKind('work_day'), { user_id, work_date, status, created_at })
  // On 1 March the mark of `from` is newer (18:00 against 08:00), so its 'work' replaces 'rest'.
  // On 2 March the mark of `to` is newer, so 'leave' stays. Both directions are needed to show
  // that `created_at` decides, not the account.
  day(to!, '2027-03-01', 'rest', '2027-03-01 08:00:00')
  day(from!, '2027-03-01', 'work', '2027-03-01 18:00:00')
  day(from!, '2027-03-02', 'work', '2027-03-02 08:00:00')
  day(to!, '2027-03-02', 'leave', '2027-03-02 18:00:00')
  const category = (user_id: number, name: string) =>
    db.insert(anyKind('book_category'), { user_id, name, type: 'expense' }).id as number
  // Both accounts have 餐饮 with the same type, so the entry is pointed at the category of `to`. 油钱
  // exists in `from` alone, so that row changes owner and keeps its id.
  const meals = category(to!, '餐饮')
  const spent = [category(from!, '餐饮'), category(from!, '油钱')]
  for (const category_id of spent) db.insert(anyKind('book_entry'), { user_id: from, category_id, fen: 1200 })

  joinAccounts(db, from!, to!)
  const own = { user_id: to }
  expect(db.find('work_day', own).map(({ work_date, status }) => [work_date, status])).toEqual([
    ['2027-03-01', 'work'],
    ['2027-03-02', 'leave'],
  ])
  expect(db.find('book_entry', own).map(({ category_id }) => category_id)).toEqual([meals, spent[1]])
  expect(db.find('book_category', own).map(({ name }) => name)).toEqual(['餐饮', '油钱'])
  expect([db.find('account').length, db.find('book_entry', { user_id: from })]).toEqual([1, []])
})

it.each([
  ['has no pay terms', null, 6200],
  ['has another salary', 3100, 6100],
])('keeps the pay for marked days when the other account %s', (_, monthly_salary, earned) => {
  const db = openDatabase(':memory:')
  const begin = (created_at: string) => db.insert('account', { ...NEW_ACCOUNT, created_at }).id
  const [to, from] = [begin('2026-01-01 08:00:00'), begin('2026-05-02 08:00:00')]
  // With null, this account keeps the empty terms of a new account, and the moved salary then
  // applies without a start date.
  if (monthly_salary) changeAccount(db, to, { salary_type: 'monthly', monthly_salary })
  changeAccount(db, from, { salary_type: 'monthly', monthly_salary: 6200 })
  // The first of these days is before the newer account was created.
  for (const work_date of ['2026-05-01', '2026-05-02'])
    db.insert(anyKind('work_day'), { user_id: from, work_date, status: 'work' })
  joinAccounts(db, from, to)
  const account = db.get('account', to)!
  // May has 31 days. 6100 is one day at 3100 (100) plus thirty days at 6200 (6000), because the
  // moved terms start on 2 May, when `from` was created.
  expect([account.monthly_salary, total(earningsOf(db, account, '2026-05')) / 100]).toEqual([6200, earned])
})

it('adds up opening balances, combines skills, and keeps a promoter rate unless the other account has one', () => {
  const db = openDatabase(':memory:')
  const begin = (initial_balance_cents: number, skill_tags: string[], commission_rate?: number) => {
    const { id } = db.insert('account', { ...NEW_ACCOUNT, initial_balance_cents, skill_tags })
    if (commission_rate)
      db.insert('promoter_rate', { user_id: id, commission_rate, effective_at: '2027-01-01T00:00' })
    return id
  }
  const to = begin(50_000, ['车床'])
  joinAccounts(db, begin(-2_000, ['焊工', '车床'], 0.4), to)
  // By now `to` has the rate 0.4 from the first merge, so 0.2 is not taken over.
  joinAccounts(db, begin(0, [], 0.2), to)
  expect(db.get('account', to)).toMatchObject({
    initial_balance_cents: 48_000,
    skill_tags: ['车床', '焊工'],
  })
  expect(db.find('promoter_rate')).toMatchObject([{ user_id: to, commission_rate: 0.4 }])
})

it('moves travel groups and referred friends to the remaining account', () => {
  const db = openDatabase(':memory:')
  const begin = (fields = {}) => db.insert('account', { ...NEW_ACCOUNT, ...fields }).id
  const [to, from] = [begin(), begin()]
  const friend = begin({ referred_by: from })
  const group = db.insert('family_group', { name: '去广州', type: 'event', tier: 'event_free' })
  for (const user_id of [from, friend]) joinFamily(db, group, db.get('account', user_id)!, 'member')
  joinAccounts(db, from, to)
  expect(db.find('family_member', { group_id: group.id }).map(({ user_id }) => user_id)).toEqual([to, friend])
  expect(db.get('account', friend)!.referred_by).toBe(to)
})

it('refuses to merge an account that has joined a factory since', () => {
  const db = openDatabase(':memory:')
  const begin = (fields = {}) => db.insert('account', { ...NEW_ACCOUNT, ...fields }).id
  const [to, from] = [begin(), begin({ factory_id: 7 })]
  expect(() => joinAccounts(db, from, to)).toThrow('不能合并')
  // The factory check comes before the first change, so a refused merge leaves the account in
  // place.
  expect(db.get('account', from)).toBeDefined()
})
