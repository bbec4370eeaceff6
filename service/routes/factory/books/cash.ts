import type {
  AccountTransfer,
  BookkeepingAccount,
  BookkeepingAccountFields,
  BookkeepingTransaction,
  NewBookkeepingTransaction,
} from '../../../../src/core/model/books/cash'
import { fenText } from '../../../../src/core/format/money'
import type { Api, Ask } from '../../../api'
import { definedOnly, within } from '../../../conditions'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { amountFen, fenOf, flag, momentAsked, monthAsked, number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import type { EntryType } from '../../book'
import { categoryAsked } from '../../bookCategories'
import { needBoss, own, ownPage, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    boss_account: StoredForm<Omit<BookkeepingAccountFields, 'initial_balance'>, BossAccount>
    boss_entry: StoredForm<Omit<NewBookkeepingTransaction, 'amount'>, BossEntry>
    boss_transfer: StoredForm<Omit<AccountTransfer, 'amount'>, Transfer>
  }
}

interface BossAccount {
  factory_id: number
  name: string
  type: string
  /** What is in it now; each entry and transfer moves it. */
  fen: number
  status: 'active' | 'archived'
  /** One of those in use: the one that a new entry begins with. */
  is_default: 0 | 1
  /** Of the last transfer out of it: by this a phone knows what it could not hear the answer to. */
  idempotency_key: string
}

type Transfer = {
  from_account_id: number
  to_account_id: number
  fen: number
  note: string
}

export interface CategoryAsBooked {
  category_id: number
  category_name: string
  category_icon: string | null
}

export interface BossEntry extends CategoryAsBooked {
  type: EntryType
  fen: number
  account_id: number
  /** "YYYY-MM-DD HH:mm:ss" */
  transaction_date: string
  note: string
  /** By it the phone knows the entry whose answer got lost. */
  idempotency_key: string
}

/*
 * The small cash that a boss notes down by hand, purse by purse. It is a book beside the factory's own (`factoryBook`):
 * no sale, purchase or wage enters it, and nothing of it counts in profit, cash flow or the formal accounts. So money that
 * stands in a document and was noted here as well still counts once in each.
 */

const MOST = 10_000_000_000
export const amountAsked = (value: unknown, demand = '请输入有效金额') =>
  amountFen(fenOf(value), demand, MOST)

const ACCOUNT_TYPES = ['cash', 'bank', 'alipay', 'wechat', 'other']

/** An edit sends the balance as `initial_balance`, and tells by the same name which one it saw. */
const accountView = ({
  fen,
  ...account
}: Row<BossAccount>): AllFields<BookkeepingAccount & BookkeepingAccountFields> => ({
  ...account,
  current_balance: fen / 100,
  initial_balance: fen / 100,
})
const isActive = ({ status }: BossAccount) => status === 'active'

/** Those in use first, and of them the one that entries begin with. */
export const accountsOf = (ask: Ask) =>
  ownRows(ask, 'boss_account')
    .sort((a, b) => Number(isActive(b)) - Number(isActive(a)) || b.is_default - a.is_default || a.id - b.id)
    .map(accountView)

/** One account in use is the default, whatever became of the last one. */
function settleDefault(ask: Ask, chosen?: number) {
  const accounts = ownRows(ask, 'boss_account')
  const inUse = accounts.filter(isActive)
  const now = inUse.find(({ id }) => id === chosen) ?? inUse.find(({ is_default }) => is_default) ?? inUse[0]
  for (const account of accounts) {
    const is_default = account === now ? 1 : 0
    if (account.is_default !== is_default) ask.db.change('boss_account', account.id, { is_default })
  }
}

function balanceFen(value: unknown) {
  const fen = fenOf(value)
  return Number.isNaN(number(value)) || Math.abs(fen) > MOST ? refuse('请输入初始余额') : fen
}

function saveAccount(ask: Ask, before?: Row<BossAccount>) {
  const { name, type, initial_balance, status, is_default }: Fields = { ...before, ...ask.body }
  const fields = {
    name: text(name, 'word') || refuse('请输入账户名称'),
    type: ACCOUNT_TYPES.includes(text(type)) ? text(type) : refuse('请选择账户类型'),
    // What somebody counted is what is there, whatever was booked before.
    fen: before && initial_balance === undefined ? before.fen : balanceFen(initial_balance),
    status: status === 'archived' ? ('archived' as const) : ('active' as const),
  }
  const { id } = before
    ? ask.db.change('boss_account', before.id, fields)
    : ask.db.insert('boss_account', {
        factory_id: ask.factoryId,
        ...fields,
        is_default: 0,
        idempotency_key: '',
      })
  settleDefault(ask, flag(is_default) ? id : undefined)
  return accountView(own(ask, 'boss_account', id))
}

/**
 * An account that takes entries. What was entered on a phone before the account was archived or deleted is booked all the
 * same, as long as there is a line.
 */
function openAccount(ask: Ask, id: unknown, demand = '请选择账户') {
  const account = ask.rowThen('boss_account', number(id) || refuse(demand))
  if (account?.factory_id !== ask.factoryId) return refuse('账户已删除，请重新选择')
  return isActive(account) ? account : refuse(`账户「${account.name}」已归档，请先取消归档`)
}

/** An account that was deleted since has nothing left to move. */
function move(ask: Ask, accountId: number, fen: number) {
  const account = ask.db.get('boss_account', accountId)
  if (account) ask.db.change('boss_account', accountId, { fen: account.fen + fen })
}

function transfer(ask: Ask) {
  needBoss(ask)
  const { from_account_id, to_account_id, amount, note } = ask.body
  // Into an account that is gone the money would vanish.
  const purse = (id: unknown, demand: string) =>
    own(ask, 'boss_account', openAccount(ask, id, demand).id, '账户已删除，请重新选择')
  const from = purse(from_account_id, '请选择转出账户')
  const to = purse(to_account_id, '请选择转入账户')
  if (from.id === to.id) refuse('转出和转入不能是同一个账户')
  const fen = amountAsked(amount, '请输入金额')
  if (fen > from.fen) refuse(`「${from.name}」余额不足，当前 ${fenText(from.fen)}`)
  move(ask, from.id, -fen)
  ask.db.change('boss_account', from.id, { idempotency_key: ask.writeKey })
  move(ask, to.id, fen)
  const { id } = ask.db.insert('boss_transfer', {
    factory_id: ask.factoryId,
    from_account_id: from.id,
    to_account_id: to.id,
    fen,
    note: text(note, 'partner'),
    created_at: ask.enteredAt,
  })
  return { id, accounts: accountsOf(ask) }
}

function answerAccounts(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    return own(ask, 'boss_account', ask.id, '账户不存在或已删除')
  }
  api.get('/bookkeeping/accounts', (ask) => {
    needBoss(ask)
    return accountsOf(ask)
  })
  api.post('/bookkeeping/accounts', (ask) => {
    needBoss(ask)
    return saveAccount(ask)
  })
  api.put('/bookkeeping/accounts/:id', (ask) => {
    const account = asked(ask)
    ask.needUnchanged(accountView(account))
    return saveAccount(ask, account)
  })
  api.delete('/bookkeeping/accounts/:id', (ask) => {
    const { id } = asked(ask)
    if (flag(ask.query.hard) || ask.query.hard === 'true') ask.db.remove('boss_account', id)
    else ask.db.change('boss_account', id, { status: 'archived' })
    settleDefault(ask)
    return { id }
  })
  api.post('/bookkeeping/accounts/transfer', transfer)
}

export const entryView = ({ fen, ...entry }: Row<BossEntry>): AllFields<BookkeepingTransaction> => ({
  ...entry,
  amount: fen / 100,
})
const effectOf = ({ type, fen }: BossEntry) => (type === 'income' ? fen : -fen)

/** An entry keeps the category that it has, also when that is gone. */
export function bookedCategory(
  ask: Ask,
  type: EntryType,
  id: unknown,
  before?: CategoryAsBooked,
): CategoryAsBooked {
  if (before?.category_id === number(id)) {
    const { category_id, category_name, category_icon } = before
    return { category_id, category_name, category_icon }
  }
  const category = categoryAsked(ask, type, id)
  return { category_id: category.id, category_name: category.name, category_icon: category.icon }
}

function checkedEntry(ask: Ask, before?: Row<BossEntry>): Omit<BossEntry, 'idempotency_key'> {
  const sent = { ...before, ...ask.body } as Fields
  const type = before?.type ?? (sent.type === 'income' ? 'income' : 'expense')
  /** A day without a time keeps the time that the entry has. */
  const usual = before?.transaction_date ?? ask.enteredAt
  return {
    type,
    fen: before && ask.body.amount === undefined ? before.fen : amountAsked(sent.amount),
    ...bookedCategory(ask, type, sent.category_id, before),
    account_id:
      before?.account_id === number(sent.account_id)
        ? before.account_id
        : openAccount(ask, sent.account_id).id,
    transaction_date: momentAsked(ask.body.transaction_date || usual, usual),
    note: text(sent.note, 'title'),
  }
}

function answerEntries(api: Api) {
  const asked = (ask: Ask) => {
    needBoss(ask)
    return own(ask, 'boss_entry', ask.id, '流水不存在或已删除')
  }
  api.get('/bookkeeping/transactions', (ask) => {
    needBoss(ask)
    const { month, type, category_id, account_id } = ask.query
    const where = definedOnly({
      transaction_date: month ? within(monthAsked({ month })) : undefined,
      type: type ? (type as EntryType) : undefined,
      category_id: category_id ? number(category_id) : undefined,
      account_id: account_id ? number(account_id) : undefined,
    })
    const { list, total } = ownPage(ask, 'boss_entry', where, { newest: 'transaction_date', usual: 20 })
    return { list: list.map(entryView), total }
  })
  api.post('/bookkeeping/transactions', (ask) => {
    needBoss(ask)
    const entry = ask.db.insert('boss_entry', {
      factory_id: ask.factoryId,
      ...checkedEntry(ask),
      idempotency_key: ask.writeKey,
    })
    move(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.put('/bookkeeping/transactions/:id', (ask) => {
    const before = asked(ask)
    ask.needUnchanged(entryView(before))
    const entry = ask.db.change('boss_entry', before.id, checkedEntry(ask, before))
    move(ask, before.account_id, -effectOf(before))
    move(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.delete('/bookkeeping/transactions/:id', (ask) => {
    const entry = asked(ask)
    ask.needSeen(entry, entryView(entry))
    ask.db.remove('boss_entry', entry.id)
    move(ask, entry.account_id, -effectOf(entry))
    return { id: entry.id }
  })
}

/** What a boss keeps by hand beside the factory's documents: purses, and what came into them and went out. */
export function answerCash(api: Api) {
  answerAccounts(api)
  answerEntries(api)
}
