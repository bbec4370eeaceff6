/*
 * Takes form lines through the voucher rules: adding up, the balance message, the first error and
 * the request for saving. Amounts are typed strings in the form and whole fen in the totals and
 * the request.
 */
import { describe, expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { balanceOf, balanceText, draftOf, type DraftLine, faultsOf } from './voucher'

const line = (account_id: number | undefined, debit: string, credit: string): DraftLine => ({
  account_id,
  debit,
  credit,
})
/**
 * The description of one space is trimmed to undefined, which `toEqual` treats like a missing
 * field, so the expected request has none.
 */
const draft = (lines: DraftLine[], date = '2027-01-01') => ({ date, description: ' ', lines })

describe('a voucher', () => {
  it('is added up in whole fen', () => {
    const lines = [line(1, '100.10', ''), line(2, '', '50.05'), line(3, '', '50.05')]
    expect(balanceOf(lines)).toEqual({ debit: 10_010, credit: 10_010, unclear: false, balanced: true })
    expect(faultIn(faultsOf(draft(lines)))).toBeUndefined()
    expect(draftOf(draft(lines))).toEqual({
      period: '2027-01',
      businessDate: '2027-01-01',
      lines: [
        { accountId: 1, debitCents: 10_010, creditCents: 0 },
        { accountId: 2, debitCents: 0, creditCents: 5005 },
        { accountId: 3, debitCents: 0, creditCents: 5005 },
      ],
    })
  })

  it('says how much is missing on which side', () => {
    const textFor = (debit: string, credit: string) => balanceText(balanceOf([line(1, debit, credit)]))
    // Debits exceed credits by 14,583,837 - 14,575,837 = 8,000 fen, so the credit side lacks
    // ¥80.00.
    expect(textFor('145838.37', '145758.37')).toBe('借贷不平衡 · 贷方还差 ¥80.00')
    expect(textFor('', '0.01')).toBe('借贷不平衡 · 借方还差 ¥0.01')
    expect(textFor('', '')).toBe('')
    // Parsing only a part of it would give another amount.
    expect(textFor('1,00', '')).toBe('金额只能填大于零的数字')
  })

  // Some cases contain several faults and fix which one is reported first: the date before the
  // lines, and an earlier line before a later one. The totals only matter once each line is valid,
  // as in the last case with 100 against 99 fen.
  it.each([
    ['no day', draft([line(undefined, '', '')], ''), '请选择有效的业务日期'],
    ['one line', draft([line(1, '1', '')]), '至少需要两条分录'],
    [
      'both sides of the first line before the second one’s account',
      draft([line(1, '1', '1'), line(undefined, '', '1')]),
      '第 1 行必须且只能填写借方或贷方',
    ],
    ['a negative amount', draft([line(1, '-5', ''), line(2, '', '5')]), '第 1 行必须且只能填写借方或贷方'],
    ['no account', draft([line(1, '1', ''), line(undefined, '', '1')]), '第 2 行未选择科目'],
    ['a fen too little', draft([line(1, '1', ''), line(2, '', '0.99')]), '借贷合计必须相等且大于零'],
  ])('is rejected with %s', (_, fields, text) => {
    expect(faultIn(faultsOf(fields))?.text).toBe(text)
  })
})
