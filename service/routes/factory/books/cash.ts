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
import { requestedCategory } from '../../bookCategories'
import { needBoss, ownRow, ownPage, ownRows } from '../base/shared'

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
  /** The current balance, which entries and transfers change. */
  fen: number
  status: 'active' | 'archived'
  /** Whether new entries use this account by default. One active account is the default. */
  is_default: 0 | 1
  /**
   * Key of the latest transfer from this account. It tells a client whose response was lost that the transfer
   * was stored.
   */
  idempotency_key: string
}

type Transfer = {
  from_account_id: number
  to_account_id: number
  fen: number
  note: string
}

/** An entry's copy of its category, which may be renamed or deleted later. */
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
  /** Lets the client recognise an entry whose response was lost. */
  idempotency_key: string
}

/**
 * Small cash that the boss records by hand. It is separate from the factory's own book (`factoryBook`): it
 * contains no sales, purchases or wages, and doesn't count in profit, cash flow or the formal accounts. Money
 * that is also recorded in a document counts once in each.
 */

const MAX_FEN = 10_000_000_000
/** Converts an amount typed in yuan to fen, or refuses the request. */
export const amountAsked = (value: unknown, demand = '请输入有效金额') =>
  amountFen(fenOf(value), demand, MAX_FEN)

const ACCOUNT_TYPES = ['cash', 'bank', 'alipay', 'wechat', 'other']

/** Contains the balance twice, because edits and their snapshots send it as `initial_balance`. */
const accountView = ({
  fen,
  ...account
}: Row<BossAccount>): AllFields<BookkeepingAccount & BookkeepingAccountFields> => ({
  ...account,
  current_balance: fen / 100,
  initial_balance: fen / 100,
})
const isActive = ({ status }: BossAccount) => status === 'active'

/** The accounts of the small cash: active ones first, starting with the default one. */
export const accountsOf = (ask: Ask) =>
  ownRows(ask, 'boss_account')
    .sort((a, b) => Number(isActive(b)) - Number(isActive(a)) || b.is_default - a.is_default || a.id - b.id)
    .map(accountView)

/** Keeps exactly one active account as the default: the chosen one, the current default, or the first. */
function ensureDefaultAccount(ask: Ask, chosen?: number) {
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
  return Number.isNaN(number(value)) || Math.abs(fen) > MAX_FEN ? refuse('请输入初始余额') : fen
}

function saveAccount(ask: Ask, before?: Row<BossAccount>) {
  const { name, type, initial_balance, status, is_default }: Fields = { ...before, ...ask.body }
  const fields = {
    name: text(name, 'word') || refuse('请输入账户名称'),
    type: ACCOUNT_TYPES.includes(text(type)) ? text(type) : refuse('请选择账户类型'),
    // A balance counted by the boss replaces the calculated one.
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
  ensureDefaultAccount(ask, flag(is_default) ? id : undefined)
  return accountView(ownRow(ask, 'boss_account', id))
}

/**
 * Returns an account that accepts entries. A delayed entry is accepted if the account was active when it was
 * made, even if it has been archived or deleted since.
 */
function openAccount(ask: Ask, id: unknown, demand = '请选择账户') {
  const account = ask.rowAtEntry('boss_account', number(id) || refuse(demand))
  if (account?.factory_id !== ask.factoryId) return refuse('账户已删除，请重新选择')
  return isActive(account) ? account : refuse(`账户「${account.name}」已归档，请先取消归档`)
}

/** Changes the balance of an account; does nothing if it was deleted. */
function changeBalance(ask: Ask, accountId: number, fen: number) {
  const account = ask.db.get('boss_account', accountId)
  if (account) ask.db.change('boss_account', accountId, { fen: account.fen + fen })
}

function transfer(ask: Ask) {
  needBoss(ask)
  const { from_account_id, to_account_id, amount, note } = ask.body
  // Both accounts must still exist, or the money would disappear.
  const purse = (id: unknown, demand: string) =>
    ownRow(ask, 'boss_account', openAccount(ask, id, demand).id, '账户已删除，请重新选择')
  const from = purse(from_account_id, '请选择转出账户')
  const to = purse(to_account_id, '请选择转入账户')
  if (from.id === to.id) refuse('转出和转入不能是同一个账户')
  const fen = amountAsked(amount, '请输入金额')
  if (fen > from.fen) refuse(`「${from.name}」余额不足，当前 ${fenText(from.fen)}`)
  changeBalance(ask, from.id, -fen)
  ask.db.change('boss_account', from.id, { idempotency_key: ask.writeKey })
  changeBalance(ask, to.id, fen)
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
    return ownRow(ask, 'boss_account', ask.id, '账户不存在或已删除')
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
    ensureDefaultAccount(ask)
    return { id }
  })
  api.post('/bookkeeping/accounts/transfer', transfer)
}

/** An entry in the format of responses, with its amount in yuan. */
export const entryView = ({ fen, ...entry }: Row<BossEntry>): AllFields<BookkeepingTransaction> => ({
  ...entry,
  amount: fen / 100,
})
const effectOf = ({ type, fen }: BossEntry) => (type === 'income' ? fen : -fen)

/**
 * Returns the copy of a category that an entry stores. An unchanged category stays, even if it was deleted.
 */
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
  const category = requestedCategory(ask, type, id)
  return { category_id: category.id, category_name: category.name, category_icon: category.icon }
}

function checkedEntry(ask: Ask, before?: Row<BossEntry>): Omit<BossEntry, 'idempotency_key'> {
  const sent = { ...before, ...ask.body } as Fields
  const type = before?.type ?? (sent.type === 'income' ? 'income' : 'expense')
  /** If only a day is sent, the entry keeps its time. */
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
    return ownRow(ask, 'boss_entry', ask.id, '流水不存在或已删除')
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
    changeBalance(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.put('/bookkeeping/transactions/:id', (ask) => {
    const before = asked(ask)
    ask.needUnchanged(entryView(before))
    const entry = ask.db.change('boss_entry', before.id, checkedEntry(ask, before))
    changeBalance(ask, before.account_id, -effectOf(before))
    changeBalance(ask, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.delete('/bookkeeping/transactions/:id', (ask) => {
    const entry = asked(ask)
    ask.needUnchangedForDeletion(entry, entryView(entry))
    ask.db.remove('boss_entry', entry.id)
    changeBalance(ask, entry.account_id, -effectOf(entry))
    return { id: entry.id }
  })
}

/** Endpoints for the boss's small cash: accounts, transfers and entries. */
export function answerCash(api: Api) {
  answerAccounts(api)
  answerEntries(api)
}
