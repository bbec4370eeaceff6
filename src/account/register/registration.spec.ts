/*
 * Tests that the monthly wage of a personal registration is optional: an empty text passes and is
 * sent as null, "6500.5" becomes a number, and "8千" is refused.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { newRegistration, personalBody, registrationFaults } from './registration'

/**
 * Valid in each field, so that only the wage can cause a fault.
 */
const person = {
  username: '小钱',
  phone: '13911112222',
  code: '246810',
  password: 'jigong2027',
  agreed: true,
}
const paidMonthly = (monthlySalary: string) => ({
  ...newRegistration(),
  ...person,
  salaryType: 'monthly' as const,
  monthlySalary,
})

it('accepts a missing wage, but refuses one that can’t be read', () => {
  expect(faultIn(registrationFaults('personal', paidMonthly('8千')))?.text).toBe('请输入月薪金额')
  expect(faultIn(registrationFaults('personal', paidMonthly('')))).toBeUndefined()
  expect(personalBody(paidMonthly(''))).toMatchObject({ monthly_salary: null })
  expect(personalBody(paidMonthly('6500.5'))).toMatchObject({ monthly_salary: 6500.5 })
})
