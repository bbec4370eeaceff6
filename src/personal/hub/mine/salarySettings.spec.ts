/*
 * Checks the form for a person's own pay in two steps: which fault it reports, and which settings
 * it sends. The flag passed to both functions says whether the person is in a factory.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { bodyOfSalary, formOf, wrongInSalary, type SalaryForm } from './salarySettings'

/**
 * Starts from an empty piece-work form, whose defaults are 26 days and a bonus of 0, so a case
 * lists only what differs.
 */
const typed = (fields: Partial<SalaryForm>) => ({ ...formOf({}, 'piece'), ...fields })
const monthly = { salary_type: 'monthly', monthly_salary: '8000' } as const
const rule = { ...monthly, full_attendance_enabled: true }

it.each<[string, Partial<SalaryForm>, string | undefined]>([
  ['a day wage of nothing', { salary_type: 'daily', daily_salary: '0' }, '请输入日薪金额'],
  ['a lone decimal point', { salary_type: 'hourly', hourly_rate: '.' }, '请输入时薪金额'],
  ['32 days', { ...rule, full_attendance_days: '32' }, '满勤天数须为1～31的正整数'],
  ['a negative bonus', { ...rule, full_attendance_bonus: '-5' }, '满勤奖须为≥0的数字，填0表示不奖'],
  ['no bonus', { ...rule, full_attendance_bonus: '' }, undefined],
  ['the rule switched off', { ...monthly, full_attendance_days: '0' }, undefined],
])('validates the pay settings: %s', (_, fields, wrong) => {
  // With `false` the person is outside a factory, so the attendance rule is validated for monthly
  // pay. Once it is switched off, even 0 days pass.
  expect(faultIn(wrongInSalary(typed(fields), false))?.text).toBe(wrong)
})

it('sends only the amount of the chosen type of pay, and no attendance rule for a factory member', () => {
  const fields = typed({ ...rule, daily_salary: '300', full_attendance_bonus: '' })
  // `toEqual` ignores keys whose value is undefined, which is how the body leaves out fields that
  // don't apply. The typed day wage of 300 must not appear.
  expect(bodyOfSalary(fields, false)).toEqual({
    salary_type: 'monthly',
    monthly_salary: 8000,
    full_attendance_enabled: 1,
    full_attendance_days: 26,
    full_attendance_bonus: 0,
  })
  expect(bodyOfSalary(fields, true)).toEqual({ salary_type: 'monthly', monthly_salary: 8000 })
  expect(bodyOfSalary({ ...fields, salary_type: 'piece' }, false)).toEqual({ salary_type: 'piece' })
})
