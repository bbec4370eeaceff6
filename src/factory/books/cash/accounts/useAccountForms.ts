/*
 * Describes two form sheets to `useFormSheet`: one adds or changes a cash account, the other moves
 * money between accounts. Amounts stay text while they are edited; `wrong` checks that text and
 * `body` parses it again for the request that `send` or `change` passes to the API. Both steps use
 * the same parser, so an amount is checked as it will be sent.
 */
import { factoryBookkeepingApi as api } from '@/core/api/factory/books'
import { formatAmount2, yuanText } from '@/core/format/money'
import { readDecimal, readFen, wholeFen } from '@/core/format/typedNumber'
import type { BookkeepingAccount } from '@/core/model/books/cash'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Parses an amount in yuan, which can be negative. */
function readBalance(text: string): number | undefined {
  // Splits off a leading hyphen, minus sign or full-width minus, so `readDecimal` gets the rest
  // without it: "−12.5" becomes "12.5" and later -12.5.
  const [, minus, amount = ''] = /^\s*([-−－]?)(.*)$/.exec(text) ?? []
  const yuan = readDecimal(amount)
  // Unreadable text stays undefined, which lets `wrong` tell it from a balance of 0. The sign
  // comes last, so a negative amount is rounded to the same size as a positive one.
  return yuan === undefined ? undefined : (wholeFen(yuan * 100) / 100) * (minus ? -1 : 1)
}

/** Form for a new account, or for changing the name, type or balance of an existing one. */
export const useAccountForm = () =>
  useFormSheet({
    name: 'small cash account',
    fields: (account?: BookkeepingAccount) => ({
      name: account?.name ?? '',
      type: account?.type,
      balance: account ? formatAmount2(account.current_balance) : '',
    }),
    // A field without an error yields false instead of a message.
    wrong: ({ name, type, balance }) => ({
      name: !name.trim() && '请输入账户名称',
      type: !type && '请选择账户类型',
      balance: readBalance(balance) === undefined && '请输入初始余额',
    }),
    // The fallbacks satisfy the types; they stand for input to which `wrong` objects.
    body: ({ name, type, balance }) => ({
      name: name.trim(),
      type: type ?? '',
      initial_balance: readBalance(balance) ?? 0,
    }),
    send: (account, options) =>
      api.createBookkeepingAccount(account, { ...options, summary: `新增账户 ${account.name}` }),
    change: (edit, options, { id, name }) =>
      api.updateBookkeepingAccount(id, edit, { ...options, summary: `账户 ${name}` }),
    outboxDomain: 'bookkeeping.accounts.update',
    done: (account) => (account ? '修改成功' : '添加成功'),
    failed: '操作失败',
  })

/** Form for a transfer from the account that it is opened with, up to the amount that `freeIn` returns. */
export const useTransferForm = (freeIn: (account: BookkeepingAccount) => number) =>
  useFormSheet({
    name: 'transfer of small cash',
    // `from` only holds the name for the form; the request takes the account's id in `body`.
    fields: ({ name }: BookkeepingAccount) => ({
      from: name,
      to: undefined as number | undefined,
      amount: '',
      note: '',
    }),
    wrong({ to, amount }, account) {
      // Unreadable text counts as 0 fen and so fails the check for a positive amount.
      const fen = readFen(amount) ?? 0
      // Compares whole fen, because 19.99 * 100 is 1998.9999999999998 in floating point, and
      // without the rounding a transfer of the full 19.99 would be refused.
      const fits = fen > 0 && fen <= wholeFen(freeIn(account) * 100)
      return {
        to: !to && '请选择转入账户',
        amount: !amount.trim() ? '请输入金额' : !fits && '金额需大于0且不超过转出余额',
      }
    },
    body: ({ to, amount, note }, { id }) => ({
      from_account_id: id,
      to_account_id: to ?? 0,
      amount: (readFen(amount) ?? 0) / 100,
      note: note.trim(),
    }),
    send: (transfer, options, { name }) =>
      api.transferBetweenAccounts(transfer, {
        ...options,
        summary: `从${name}转出 ${yuanText(transfer.amount)}`,
      }),
    done: '转账成功',
    failed: '转账失败',
  })
