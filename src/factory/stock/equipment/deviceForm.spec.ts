/*
 * Checks the request built from the text typed for a machine, and the error that `faultIn` picks
 * from the validation result.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import { deviceBody, deviceFields, type DeviceFields, wrongInDevice } from './deviceForm'

/**
 * Valid as it stands, because only the name has no usable default. Each case therefore fails only
 * through the fields that it sets.
 */
const device = (typed: Partial<DeviceFields>) => ({ ...deviceFields(), name: '冲床', ...typed })

it('sends default values for empty fields', () => {
  expect(deviceBody(device({ depreciation_years: '', maintain_cycle_days: '' }))).toMatchObject({
    purchase_price: 0,
    salvage_value: 0,
    depreciation_years: 5,
    maintain_cycle_days: 90,
    photo: null,
  })
})

// A case without a second element expects no error; that one sits exactly at the upper limits. The
// case with 120,000 and 150,000 also shows that thousands separators are read as part of the
// number.
it.each<[Partial<DeviceFields>, string?]>([
  [{ name: '  ' }, '请填写设备名称'],
  [{ purchase_price: '99999999.99', maintain_cycle_days: '3650', depreciation_years: '100' }],
  [{ purchase_price: '100000000' }, '采购价格超出范围'],
  [{ purchase_price: '-1' }, '采购价格超出范围'],
  [{ salvage_value: '很多' }, '残值超出范围'],
  [{ purchase_price: '120,000', salvage_value: '150,000' }, '残值不能高于采购价格'],
  [{ depreciation_years: '0' }, '折旧年限须为 1~100'],
  [{ depreciation_years: '101' }, '折旧年限须为 1~100'],
  [{ maintain_cycle_days: '3651' }, '维护周期须为 1~3650 天'],
])('validates %j: %s', (typed, fault) => {
  expect(faultIn(wrongInDevice(device(typed)))?.text).toBe(fault)
})
