/*
 * Serves equipment with its maintenance records and fault tickets. The generic `resource` handles
 * the devices themselves: `check` turns the request's fields into a row to store, and
 * `equipmentView` adds figures that are computed from a stored row and today's date. Maintenance
 * records have their own endpoints, and adding one can also move the device's next maintenance
 * date. That date in turn decides whether the device is shown as overdue.
 */
import type {
  EquipmentFields,
  EquipmentRecord,
  NewMaintenance,
} from '../../../../src/core/model/stock/equipment'
import type { Api, ApiRequest } from '../../../api'
import { addDays, today } from '../../../clock'
import type { Fields, StoredForm, Kinds, Row, AllFields } from '../../../database'
import { isDay, number, text, without, allowedWord, plainText } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import { notNegative, ownRow, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    equipment: StoredForm<EquipmentFields>
    fault_ticket: { status: string }
    maintenance: StoredForm<NewMaintenance> & { equipment_id: number }
  }
}

function maintain(request: ApiRequest) {
  const device = ownRow(request, 'equipment', request.id)
  const maintain_date = dayOrNone(request.body.maintain_date)
  // The fields are checked while this argument is built, and the date before that, so refused
  // input leaves no record behind.
  const record = request.db.insert('maintenance', {
    factory_id: request.factoryId,
    equipment_id: device.id,
    fault_desc: text(request.body.fault_desc) || refuse('请填写故障描述'),
    maintainer: text(request.body.maintainer),
    cost: notNegative(request.body.cost),
    result: text(request.body.result),
    maintain_date,
  })
  // A record that is entered late doesn't move the date backwards.
  const next = addDays(maintain_date ?? today(), device.maintain_cycle_days || 90)
  // A device without a next date stays without one. Otherwise the date only moves forward: with a
  // cycle of 30 days and a next date of 2024-06-10, maintenance on 2024-05-20 sets 2024-06-19, but
  // a record for 2024-05-01 gives 2024-05-31 and changes nothing.
  if (device.next_maintain_date && next > device.next_maintain_date)
    request.db.change('equipment', device.id, { next_maintain_date: next })
  return record
}

/**
 * Adds the current value, and whether maintenance is overdue. The value falls from the purchase price to the
 * salvage value by the same amount each year.
 */
function equipmentView(row: Row<Kinds['equipment']>): AllFields<EquipmentRecord> {
  const price = number(row.purchase_price) || 0
  const salvageValue = number(row.salvage_value) || 0
  // A missing purchase date parses to `NaN`, which counts as zero years, so the device keeps its
  // full price. A purchase date in the future does the same.
  const bought = Date.parse(row.purchase_date ?? '')
  const years = Number.isNaN(bought) ? 0 : Math.max(0, (Date.parse(today()) - bought) / 31_557_600_000)
  // A price of 10000 with a salvage value of 1000 over 5 years loses 1800 a year, which leaves
  // 6400 after two years. The maximum below stops the fall at 1000.
  const depreciation = ((price - salvageValue) * years) / (row.depreciation_years || 5)
  // A device that is due today isn't overdue yet, and one with the status 报废 never is.
  return {
    // No response contains the photo, which is larger than all other fields together.
    ...without(row, 'photo'),
    current_value: Math.round(Math.max(salvageValue, price - depreciation) * 100) / 100,
    maintain_overdue:
      row.status !== '报废' && Boolean(row.next_maintain_date) && row.next_maintain_date! < today(),
  }
}

/** Endpoints for equipment, its maintenance records and its fault tickets. */
export function addEquipmentRoutes(api: Api) {
  const path = '/factory/equipment'
  api.get(`${path}/fault-tickets`, (request) => {
    const { status = 'all' } = request.query
    return paged(
      ownRows(request, 'fault_ticket')
        .filter((ticket) => status === 'all' || ticket.status === status)
        .reverse(),
      request.query,
    )
  })
  api.put(`${path}/fault-tickets/:id/status`, (request) => {
    const status = text(request.body.status) || refuse('请选择状态')
    return request.db.change('fault_ticket', ownRow(request, 'fault_ticket', request.id).id, { status })
  })
  api.get(`${path}/:id/maintenance`, (request) => {
    const rows = ownRows(request, 'maintenance', {
      equipment_id: ownRow(request, 'equipment', request.id).id,
    })
    return paged(rows.reverse(), request.query)
  })
  api.post(`${path}/:id/maintenance`, maintain)
  resource(api, path, 'equipment', {
    searched: ['name', 'model', 'serial_no'],
    // Zero or empty years and cycles are stored as 5 and 90. `equipmentView` and `maintain` fall
    // back to the same numbers, so change them together.
    check: (fields, _, before) => ({
      name: text(fields.name) || refuse('请输入设备名称'),
      model: text(fields.model),
      serial_no: text(fields.serial_no),
      // An edit without a photo keeps the existing one.
      photo: plainText(fields.photo) || before?.photo || null,
      purchase_date: dayOrNone(fields.purchase_date),
      ...requestedWorth(fields),
      depreciation_years: notNegative(fields.depreciation_years, '请填写有效数字') || 5,
      next_maintain_date: dayOrNone(fields.next_maintain_date),
      maintain_cycle_days: notNegative(fields.maintain_cycle_days, '请填写有效数字') || 90,
      status: allowedWord(fields.status, '正常', '维修', '报废'),
      remark: text(fields.remark, 'remark'),
    }),
    beforeDelete: ({ id }, request) => {
      // Maintenance records refer to their device by `equipment_id`, so a single one is enough to
      // keep the device.
      if (ownRows(request, 'maintenance', { equipment_id: id }).length) refuse('该设备有维修记录，不能删除')
    },
    view: () => equipmentView,
  })
}

/** Parses the purchase price and the salvage value, which can't be higher than the price. */
function requestedWorth(fields: Fields) {
  const purchase_price = notNegative(fields.purchase_price, '请填写有效数字')
  const salvage_value = notNegative(fields.salvage_value, '请填写有效数字')
  // Equal values pass; such a device doesn't lose value over time.
  if (purchase_price && salvage_value > purchase_price) refuse('残值不能高于采购价格')
  return { purchase_price, salvage_value }
}

/**
 * Empty input means no date and gives `null`, while text that isn't a valid day is refused instead
 * of being dropped silently.
 */
function dayOrNone(value: unknown) {
  const day = text(value)
  return !day ? null : isDay(day) ? day : refuse('日期不正确')
}
