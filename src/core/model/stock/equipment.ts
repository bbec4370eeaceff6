/*
 * Types for machines and their repairs; the input types are derived from the record types, so a
 * field added to a record also becomes input unless it is omitted below.
 */
import type { AmountYuan } from '../independent'

/** A machine or device of the factory. */
export interface EquipmentRecord {
  id: number
  name: string
  model?: string | null
  serial_no?: string | null
  purchase_date?: string | null
  purchase_price?: AmountYuan | null
  depreciation_years?: number | null
  salvage_value?: AmountYuan | null
  next_maintain_date?: string | null
  maintain_cycle_days?: number | null
  status?: EquipmentStatus | null
  remark?: string | null
  /** Current value after depreciation. */
  current_value?: AmountYuan | null
  maintain_overdue?: boolean
}
export type EquipmentStatus = '正常' | '维修' | '报废'

/** A repair or maintenance of a machine. */
export interface MaintenanceRecord {
  id: number
  fault_desc: string
  maintainer?: string | null
  cost?: AmountYuan | null
  result?: string | null
  maintain_date?: string | null
  created_at?: string
}

/**
 * Leaves out the id and the two derived values. Only `name` is required, and `photo` exists here
 * but not in the record.
 */
export type EquipmentFields = Omit<EquipmentRecord, 'id' | 'current_value' | 'maintain_overdue'> & {
  photo?: string | null
}
/**
 * Only `fault_desc` is required.
 */
export type NewMaintenance = Omit<MaintenanceRecord, 'id' | 'created_at'>
