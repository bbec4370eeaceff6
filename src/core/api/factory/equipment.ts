/*
 * Covers the lending and issuing of tools, the machines they belong with, and the upkeep of
 * equipment. Writes about tools are sent directly by the HTTP client, while writes about
 * equipment, its maintenance and its fault tickets go through the outbox under `equipment.*`
 * action names. Most bodies and queries have general types, so the compiler won't notice a wrong
 * field.
 */
import { httpClient as http, path, type WriteOptions } from '@/core/http/client'
import type { ListReply } from '@/core/http/readList'
import type { EquipmentRecord, MaintenanceRecord } from '@/core/model/stock/equipment'
import type { ToolIssue, ToolLoan, ToolMachine, ToolMachineUse } from '@/core/model/stock/tools'
import { outbox } from '@/core/outbox/outbox'
import type { Body, Id, Query } from '../types'

/** Tools and machines. */
export const equipmentApi = {
  toolMachines: () => http.get<ListReply<ToolMachine>>('/factory/tool-machines'),
  toolMachineCreate: (body: Body, options?: WriteOptions) =>
    http.post('/factory/tool-machines', body, options),
  toolMachineHistory: (id: Id) =>
    http.get<ListReply<ToolMachineUse>>(path`/factory/tool-machines/${id}/history`),
  // This reply has no declared type, unlike the one for outstanding loans, so callers have to
  // check its shape themselves.
  toolLoans: (query: Query = {}) => http.get('/factory/tool-loans', { params: query }),
  toolLoansOutstanding: () => http.get<ListReply<ToolLoan>>('/factory/tool-loans/outstanding'),
  toolLoanCreate: (body: Body, options?: WriteOptions) => http.post('/factory/tool-loans', body, options),
  // A return is posted as a new record beneath its loan, so `id` is that of the loan and not of a
  // tool.
  toolLoanReturn: (id: Id, body: Body, options?: WriteOptions) =>
    http.post(path`/factory/tool-loans/${id}/returns`, body, options),
  toolIssues: (query: Query = {}) =>
    http.get<ListReply<ToolIssue>>('/factory/tool-issues', { params: query }),
  toolIssueCreate: (body: Body, options?: WriteOptions) => http.post('/factory/tool-issues', body, options),
  equipment: (query?: Query) => http.get<ListReply<EquipmentRecord>>('/factory/equipment', { params: query }),
  addEquipment: (body: Body, options?: WriteOptions) =>
    outbox.post('equipment.create', '/factory/equipment', body, options),
  updateEquipment: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('equipment.update', path`/factory/equipment/${id}`, body, options),
  deleteEquipment: (id: Id, options?: WriteOptions) =>
    outbox.delete('equipment.delete', path`/factory/equipment/${id}`, undefined, options),
  // Reads the same address as `equipmentMaintenance`, but without a query or a declared reply
  // type.
  equipmentRepairLogs: (id: Id) => http.get(path`/factory/equipment/${id}/maintenance`),
  equipmentMaintenance: (id: Id, query?: Query) =>
    http.get<ListReply<MaintenanceRecord>>(path`/factory/equipment/${id}/maintenance`, { params: query }),
  // Posts to the address from which the two methods above read; `id` is the equipment's.
  addEquipmentMaintenance: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.post('equipment.maintenance', path`/factory/equipment/${id}/maintenance`, body, options),
  faultTickets: (query?: Query) => http.get('/factory/equipment/fault-tickets', { params: query }),
  // Here `id` is that of the ticket, although the address lies beneath the equipment.
  updateFaultTicketStatus: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('equipment.fault-status', path`/factory/equipment/fault-tickets/${id}/status`, body, options),
}
