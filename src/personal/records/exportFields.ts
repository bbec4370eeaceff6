import { sumYuan } from '@/core/format/money'
import type { UserInfo } from '@/core/model/user'

/** How a spreadsheet shows money. */
export const MONEY_NUMBER_FORMAT = '#,##0.00'
/** The price of one piece may be finer than a fen. */
export const PRICE_NUMBER_FORMAT = '#,##0.00##'

export const exportUserName = (user: UserInfo | null | undefined) =>
  user?.display_name || user?.name || user?.username || '未设置姓名'

/** Whose document it is, a line each. */
export const exportUserLines = (user: UserInfo | null | undefined) => [
  `记账人：${exportUserName(user)}`,
  ...(user?.phone ? [`手机号：${user.phone}`] : []),
]

/** A name as part of a file's name: without what paths and shells would misread, and short. */
export const cleanFileNamePart = (value: unknown) =>
  [...String(value ?? '').replace(/[\\/:*?"<>|\s]/g, '')].slice(0, 20).join('')

function cellNumber(value: unknown, decimals: number): number | '' {
  const number =
    typeof value === 'number' || (typeof value === 'string' && value) ? Number(value) : Number.NaN
  return Number.isFinite(number) ? Number(number.toFixed(decimals)) : ''
}

/** A figure for a cell, to two decimals; an empty cell for what is none. */
export const cellNumber2 = (value: unknown) => cellNumber(value, 2)
export const cellPrice = (value: unknown) => cellNumber(value, 4)

export const roundMoney2 = (value: unknown) => sumYuan([value])

/** Names the file for the document, its person and its period. */
export const exportFileName = (document: string, user: UserInfo | null | undefined, period: string) =>
  `Kelvra_${document}_${cleanFileNamePart(exportUserName(user)) || '未设置姓名'}_${period}.xlsx`
