import { type Account, changeAccount, ownPayTerms } from '../accounts'
import { today } from '../clock'
import { anyKind, type Database, type Kind } from '../database'
import { storedTerms } from '../datedTerms'
import { isNothingAgreed, ensurePayTerms, payTermsIn, payTermsOf } from '../payTerms'
import { refuse } from '../refusal'
import { forgetPerson } from './personalData'

const MOVED: Kind[] = [
  'work_record',
  'work_product',
  'work_place',
  'work_payment',
  'employment_invite',
  'bonus',
  'borrowing',
  'memo',
  'notification',
  'supplier_relation',
  'supplier_delivery',
  'commission',
  'withdrawal',
  'feature_wish',
  'support_ticket',
  'invited_phone',
  'identity',
  'wecom_identity',
]
/** Kinds with one row for each day or month, and the field that contains it. The newer row is kept. */
const ONE_EACH = {
  work_day: 'work_date',
  day_word: 'work_date',
  work_month: 'salary_month',
  wage_paid: 'month',
}

/** Refuses to merge the account of a current or former factory member: the factory's data refers to it. */
export function needNoFactory(db: Database, { id, factory_id }: Account) {
  if (factory_id || db.first('exit', { user_id: id }))
    refuse(
      '该手机号已有账号，而您现在的账号有工厂的工资，不能合并。请用手机号登录那个账号，在「账号与安全」解绑手机号，再回来绑定',
    )
}

function moveEntries(db: Database, from: number, to: number) {
  const categoryOf = new Map<number, number>()
  const known = db.find('book_category', { user_id: to })
  for (const category of db.find('book_category', { user_id: from })) {
    const same = known.find(({ type, name }) => type === category.type && name === category.name)
    if (same) categoryOf.set(category.id, same.id)
    else db.change('book_category', category.id, { user_id: to })
  }
  for (const entry of db.find('book_entry', { user_id: from })) {
    const category_id = categoryOf.get(Number(entry.category_id)) ?? entry.category_id
    db.change('book_entry', entry.id, { user_id: to, category_id })
  }
}

/**
 * Moves the pay terms for the person's own work. They apply from the day on which the account `from` was
 * created, or always if the other account has none.
 */
function moveOwnPay(db: Database, from: Account, to: Account) {
  const [movedTerms, existingTerms] = [from, to].map((account) => {
    const owner = { user_id: account.id, factory_id: null }
    ensurePayTerms(db, owner, ownPayTerms(account))
    return storedTerms(db, 'pay_terms', owner)
  })
  if (movedTerms!.every(isNothingAgreed)) return
  const isFirst = existingTerms!.every(isNothingAgreed)
  if (isFirst) for (const { id } of existingTerms!) db.remove('pay_terms', id)
  const since = isFirst ? '' : from.created_at.slice(0, 10)
  for (const terms of movedTerms!)
    db.change('pay_terms', terms.id, { user_id: to.id, from: terms.from > since ? terms.from : since })
  const present = payTermsIn(payTermsOf(db, { user_id: to.id, factory_id: null }, ownPayTerms(to))(today()))
  db.change('account', to.id, to.factory_id ? { own_pay: present } : present)
}

/** Adds up the opening balances, like the ledgers, and combines the skills. */
function moveProfile(db: Database, from: Account, to: Account) {
  changeAccount(db, to.id, {
    initial_balance_cents: to.initial_balance_cents + from.initial_balance_cents,
    skill_tags: [...new Set([...to.skill_tags, ...from.skill_tags])],
  })
}

/** Moves the promoter's own commission rate, unless the other account has one. */
function movePromoterRate(db: Database, from: number, to: number) {
  const rate = db.first('promoter_rate', { user_id: from })
  if (rate && !db.first('promoter_rate', { user_id: to }))
    db.change('promoter_rate', rate.id, { user_id: to })
}

/** Moves memberships in family and travel groups, and referred friends. */
function movePeople(db: Database, from: number, to: number) {
  for (const { id, group_id } of db.find('family_member', { user_id: from }))
    if (!db.first('family_member', { user_id: to, group_id })) db.change('family_member', id, { user_id: to })
  for (const { id } of db.find('account', { referred_by: from }))
    db.change('account', id, { referred_by: to })
}

/**
 * Merges two accounts of one person: everything from the first continues in the second, and the first is
 * deleted.
 */
export function joinAccounts(db: Database, from: number, to: number) {
  const former = db.get('account', from) ?? refuse('账号已合并，请重新登录')
  // The person may have joined a factory since the confirmation was requested.
  needNoFactory(db, former)
  for (const kind of MOVED)
    for (const { id } of db.find(anyKind(kind), { user_id: from }))
      db.change(anyKind(kind), id, { user_id: to })
  for (const [kind, time] of Object.entries(ONE_EACH))
    for (const row of db.find(anyKind(kind), { user_id: from })) {
      const other = db.first(anyKind(kind), { user_id: to, [time]: row[time] })
      if (other) db.remove(anyKind(kind), other.created_at < row.created_at ? other.id : row.id)
      if (!other || other.created_at < row.created_at) db.change(anyKind(kind), row.id, { user_id: to })
    }
  moveEntries(db, from, to)
  movePeople(db, from, to)
  movePromoterRate(db, from, to)
  moveProfile(db, former, db.get('account', to)!)
  moveOwnPay(db, former, db.get('account', to)!)
  forgetPerson(db, from)
}
