import { exactFen, wholeFen } from '@/core/format/typedNumber'

const MIN_FEN = 5000

/**
 * Returns what is wrong with the typed amount, or false. It must be at least 50 yuan and at most `balance`,
 * also in yuan. The service validates the same text again.
 */
export function wrongAmount(typed: string, balance: number) {
  if (!typed) return '请输入提现金额'
  const fen = exactFen(typed)
  if (fen === undefined) return '请输入最多两位小数的有效金额'
  if (fen < MIN_FEN) return '最低提现金额50元'
  return fen > wholeFen(balance * 100) && '超出可提现余额'
}
