import type {
  AccountTransfer,
  BookkeepingAccount,
  BookkeepingAccountFields,
  BookkeepingTransaction,
  NewBookkeepingTransaction,
} from '../../../../src/core/model/books/cash'
import { fenText } from '../../../../src/core/format/money'
import type { Api, ApiRequest } from '../../../api'
import { definedOnly, within } from '../../../conditions'
import type { Fields, StoredForm, Row, AllFields } from '../../../database'
import { amountFen, fenOf, flag, requestedMoment, requestedMonth, number, text } from '../../../fields'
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

/** An income or expense in the boss's petty cash. */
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
 * Petty cash that the boss records by hand. It is separate from the factory's own book (`factoryBook`): it
 * contains no sales, purchases or wages, and doesn't count in profit, cash flow or the formal accounts. Money
 * that is also recorded in a document counts once in each.
 */

const MAX_FEN = 10_000_000_000
/** Converts an amount typed in yuan to fen, or refuses the request. */
export const requestedAmount = (value: unknown, demand = '请输入有效金额') =>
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

/** The accounts of the petty cash: active ones first, starting with the default one. */
export const accountsOf = (request: ApiRequest) =>
  ownRows(request, 'boss_account')
    .sort((a, b) => Number(isActive(b)) - Number(isActive(a)) || b.is_default - a.is_default || a.id - b.id)
    .map(accountView)

/** Keeps exactly one active account as the default: the chosen one, the current default, or the first. */
function ensureDefaultAccount(request: ApiRequest, chosen?: number) {
  const accounts = ownRows(request, 'boss_account')
  const activeAccounts = accounts.filter(isActive)
  const defaultAccount =
    activeAccounts.find(({ id }) => id === chosen) ??
    activeAccounts.find(({ is_default }) => is_default) ??
    activeAccounts[0]
  for (const account of accounts) {
    const is_default = account === defaultAccount ? 1 : 0
    if (account.is_default !== is_default) request.db.change('boss_account', account.id, { is_default })
  }
}

function balanceFen(value: unknown) {
  const fen = fenOf(value)
  return Number.isNaN(number(value)) || Math.abs(fen) > MAX_FEN ? refuse('请输入初始余额') : fen
}

function saveAccount(request: ApiRequest, before?: Row<BossAccount>) {
  const { name, type, initial_balance, status, is_default }: Fields = { ...before, ...request.body }
  const fields = {
    name: text(name, 'word') || refuse('请输入账户名称'),
    type: ACCOUNT_TYPES.includes(text(type)) ? text(type) : refuse('请选择账户类型'),
    // A balance counted by the boss replaces the calculated one.
    fen: before && initial_balance === undefined ? before.fen : balanceFen(initial_balance),
    status: status === 'archived' ? ('archived' as const) : ('active' as const),
  }
  const { id } = before
    ? request.db.change('boss_account', before.id, fields)
    : request.db.insert('boss_account', {
        factory_id: request.factoryId,
        ...fields,
        is_default: 0,
        idempotency_key: '',
      })
  ensureDefaultAccount(request, flag(is_default) ? id : undefined)
  return accountView(ownRow(request, 'boss_account', id))
}

/**
 * Returns an account that accepts entries. A delayed entry is accepted if the account was active when it was
 * made, even if it has been archived or deleted since.
 */
function usableAccount(request: ApiRequest, id: unknown, demand = '请选择账户') {
  const account = request.rowAtEntry('boss_account', number(id) || refuse(demand))
  if (account?.factory_id !== request.factoryId) return refuse('账户已删除，请重新选择')
  return isActive(account) ? account : refuse(`账户「${account.name}」已归档，请先取消归档`)
}

/** Changes the balance of an account; does nothing if it was deleted. */
function changeBalance(request: ApiRequest, accountId: number, fen: number) {
  const account = request.db.get('boss_account', accountId)
  if (account) request.db.change('boss_account', accountId, { fen: account.fen + fen })
}

function transfer(request: ApiRequest) {
  needBoss(request)
  const { from_account_id, to_account_id, amount, note } = request.body
  // Both accounts must still exist, or the money would disappear.
  const existingAccount = (id: unknown, demand: string) =>
    ownRow(request, 'boss_account', usableAccount(request, id, demand).id, '账户已删除，请重新选择')
  const from = existingAccount(from_account_id, '请选择转出账户')
  const to = existingAccount(to_account_id, '请选择转入账户')
  if (from.id === to.id) refuse('转出和转入不能是同一个账户')
  const fen = requestedAmount(amount, '请输入金额')
  if (fen > from.fen) refuse(`「${from.name}」余额不足，当前 ${fenText(from.fen)}`)
  changeBalance(request, from.id, -fen)
  request.db.change('boss_account', from.id, { idempotency_key: request.writeKey })
  changeBalance(request, to.id, fen)
  const { id } = request.db.insert('boss_transfer', {
    factory_id: request.factoryId,
    from_account_id: from.id,
    to_account_id: to.id,
    fen,
    note: text(note, 'partner'),
    created_at: request.enteredAt,
  })
  return { id, accounts: accountsOf(request) }
}

function addAccountRoutes(api: Api) {
  const requestedAccount = (request: ApiRequest) => {
    needBoss(request)
    return ownRow(request, 'boss_account', request.id, '账户不存在或已删除')
  }
  api.get('/bookkeeping/accounts', (request) => {
    needBoss(request)
    return accountsOf(request)
  })
  api.post('/bookkeeping/accounts', (request) => {
    needBoss(request)
    return saveAccount(request)
  })
  api.put('/bookkeeping/accounts/:id', (request) => {
    const account = requestedAccount(request)
    request.needUnchanged(accountView(account))
    return saveAccount(request, account)
  })
  api.delete('/bookkeeping/accounts/:id', (request) => {
    const { id } = requestedAccount(request)
    if (flag(request.query.hard) || request.query.hard === 'true') request.db.remove('boss_account', id)
    else request.db.change('boss_account', id, { status: 'archived' })
    ensureDefaultAccount(request)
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
  request: ApiRequest,
  type: EntryType,
  id: unknown,
  before?: CategoryAsBooked,
): CategoryAsBooked {
  if (before?.category_id === number(id)) {
    const { category_id, category_name, category_icon } = before
    return { category_id, category_name, category_icon }
  }
  const category = requestedCategory(request, type, id)
  return { category_id: category.id, category_name: category.name, category_icon: category.icon }
}

function checkedEntry(request: ApiRequest, before?: Row<BossEntry>): Omit<BossEntry, 'idempotency_key'> {
  const sent = { ...before, ...request.body } as Fields
  const type = before?.type ?? (sent.type === 'income' ? 'income' : 'expense')
  /** Supplies the time if only a day is sent. */
  const defaultMoment = before?.transaction_date ?? request.enteredAt
  return {
    type,
    fen: before && request.body.amount === undefined ? before.fen : requestedAmount(sent.amount),
    ...bookedCategory(request, type, sent.category_id, before),
    account_id:
      before?.account_id === number(sent.account_id)
        ? before.account_id
        : usableAccount(request, sent.account_id).id,
    transaction_date: requestedMoment(request.body.transaction_date || defaultMoment, defaultMoment),
    note: text(sent.note, 'title'),
  }
}

function addEntryRoutes(api: Api) {
  const requestedEntry = (request: ApiRequest) => {
    needBoss(request)
    return ownRow(request, 'boss_entry', request.id, '流水不存在或已删除')
  }
  api.get('/bookkeeping/transactions', (request) => {
    needBoss(request)
    const { month, type, category_id, account_id } = request.query
    const where = definedOnly({
      transaction_date: month ? within(requestedMonth({ month })) : undefined,
      type: type ? (type as EntryType) : undefined,
      category_id: category_id ? number(category_id) : undefined,
      account_id: account_id ? number(account_id) : undefined,
    })
    const { list, total } = ownPage(request, 'boss_entry', where, {
      newest: 'transaction_date',
      defaultSize: 20,
    })
    return { list: list.map(entryView), total }
  })
  api.post('/bookkeeping/transactions', (request) => {
    needBoss(request)
    const entry = request.db.insert('boss_entry', {
      factory_id: request.factoryId,
      ...checkedEntry(request),
      idempotency_key: request.writeKey,
    })
    changeBalance(request, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.put('/bookkeeping/transactions/:id', (request) => {
    const before = requestedEntry(request)
    request.needUnchanged(entryView(before))
    const entry = request.db.change('boss_entry', before.id, checkedEntry(request, before))
    changeBalance(request, before.account_id, -effectOf(before))
    changeBalance(request, entry.account_id, effectOf(entry))
    return entryView(entry)
  })
  api.delete('/bookkeeping/transactions/:id', (request) => {
    const entry = requestedEntry(request)
    request.needUnchangedForDeletion(entry, entryView(entry))
    request.db.remove('boss_entry', entry.id)
    changeBalance(request, entry.account_id, -effectOf(entry))
    return { id: entry.id }
  })
}

/** Endpoints for the boss's petty cash: accounts, transfers and entries. */
export function addCashRoutes(api: Api) {
  addAccountRoutes(api)
  addEntryRoutes(api)
}
