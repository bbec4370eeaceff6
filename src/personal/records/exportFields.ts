import { sumYuan } from '@/core/format/money'
import type { UserInfo } from '@/core/model/user'

/** Number format for money in spreadsheets. */
export const MONEY_NUMBER_FORMAT = '#,##0.00'
/** Number format for prices, which can include fractions of a fen. */
export const PRICE_NUMBER_FORMAT = '#,##0.00##'

/** The user's name, or 未设置姓名 if there is none. */
export const exportUserName = (user: UserInfo | null | undefined) =>
  user?.display_name || user?.name || user?.username || '未设置姓名'

/** Lines with the name and, if known, the phone number of a document's owner. */
export const exportUserLines = (user: UserInfo | null | undefined) => [
  `记账人：${exportUserName(user)}`,
  ...(user?.phone ? [`手机号：${user.phone}`] : []),
]

/** Removes spaces and characters that file names can't contain, and keeps at most 20 characters. */
export const cleanFileNamePart = (value: unknown) =>
  [...String(value ?? '').replace(/[\\/:*?"<>|\s]/g, '')].slice(0, 20).join('')

function cellNumber(value: unknown, decimals: number): number | '' {
  const number =
    typeof value === 'number' || (typeof value === 'string' && value) ? Number(value) : Number.NaN
  return Number.isFinite(number) ? Number(number.toFixed(decimals)) : ''
}

/** A number with two decimals for a cell; empty if the value isn't a number. */
export const cellNumber2 = (value: unknown) => cellNumber(value, 2)
/** A price with up to four decimals for a cell; empty if the value isn't a number. */
export const cellPrice = (value: unknown) => cellNumber(value, 4)

/** An amount in yuan, rounded to the fen; 0 if it isn't a number. */
export const roundMoney2 = (value: unknown) => sumYuan([value])

/** A file name with the document's title, the user and the period. */
export const exportFileName = (document: string, user: UserInfo | null | undefined, period: string) =>
  `Kelvra_${document}_${cleanFileNamePart(exportUserName(user)) || '未设置姓名'}_${period}.xlsx`
