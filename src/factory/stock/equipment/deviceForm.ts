import { readTyped } from '@/core/format/typedNumber'
import type { EquipmentRecord, EquipmentStatus, EquipmentFields } from '@/core/model/stock/equipment'

const MAX_YUAN = 99_999_999.99
const DEFAULT_YEARS = '5'
const DEFAULT_CYCLE_DAYS = '90'

/** Initial form values, for a new machine or an existing one. */
export const deviceFields = (device?: EquipmentRecord) => ({
  name: device?.name ?? '',
  model: device?.model ?? '',
  serial_no: device?.serial_no ?? '',
  purchase_date: device?.purchase_date ?? '',
  purchase_price: String(device?.purchase_price ?? ''),
  depreciation_years: String(device?.depreciation_years ?? DEFAULT_YEARS),
  salvage_value: String(device?.salvage_value ?? ''),
  next_maintain_date: device?.next_maintain_date ?? '',
  maintain_cycle_days: String(device?.maintain_cycle_days ?? DEFAULT_CYCLE_DAYS),
  status: device?.status ?? ('正常' as EquipmentStatus),
  remark: device?.remark ?? '',
  /** Only a new photo; the stored one isn't loaded into the form. */
  photo: '',
})
export type DeviceFields = ReturnType<typeof deviceFields>

/** Request for saving the form. Empty amounts become 0, other empty numbers get default values. */
export const deviceBody = (fields: DeviceFields) =>
  ({
    ...fields,
    name: fields.name.trim(),
    purchase_price: readTyped(fields.purchase_price),
    salvage_value: readTyped(fields.salvage_value),
    depreciation_years: readTyped(fields.depreciation_years || DEFAULT_YEARS),
    maintain_cycle_days: readTyped(fields.maintain_cycle_days || DEFAULT_CYCLE_DAYS),
    photo: fields.photo || null,
  }) satisfies EquipmentFields

const isValidAmount = (yuan: number) => yuan >= 0 && yuan <= MAX_YUAN
const isWholeUpTo = (most: number, number: number) =>
  Number.isInteger(number) && number >= 1 && number <= most

/** Errors by field; false for a valid field. */
export function wrongInDevice(fields: DeviceFields) {
  const { name, purchase_price, salvage_value, depreciation_years, maintain_cycle_days } = deviceBody(fields)
  return {
    name: !name && '请填写设备名称',
    purchase_price: !isValidAmount(purchase_price) && '采购价格超出范围',
    salvage_value: isValidAmount(salvage_value)
      ? purchase_price > 0 && salvage_value > purchase_price && '残值不能高于采购价格'
      : '残值超出范围',
    depreciation_years: !isWholeUpTo(100, depreciation_years) && '折旧年限须为 1~100',
    maintain_cycle_days: !isWholeUpTo(3650, maintain_cycle_days) && '维护周期须为 1~3650 天',
  }
}
