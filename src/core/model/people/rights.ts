/** What can be handed down to somebody one by one, each perhaps within one warehouse or team. */
export type Capability =
  | `production.${'submit' | 'self.read' | 'report.view'}`
  | `report.${'submit' | 'self.read' | 'read' | 'manage' | 'assign' | 'handover' | 'escalate' | 'close' | 'export'}`
  | `permission.${'manage' | 'snapshot.read'}`
  | `bom.${'read' | 'manage'}`
  | 'member.read'
  | 'member_mgmt'
  | `staff.${'add' | 'edit' | 'delete' | 'transfer'}`
  | 'attendance.read'
  | 'leave.approve'
  | `warehouse.${'read' | 'adjust' | 'transfer' | 'manage'}`
  | 'inventory.report.view'
  | `${'sales' | 'purchase'}.${'read' | 'create' | 'report.view'}`
  | `${'customer' | 'supplier'}.${'read' | 'create' | 'update'}`
  | `quality.${'read' | 'check.create' | 'result.submit' | 'defect.create'}`
  | `finance.${'report.view' | 'manage'}`
  | 'profit.report.view'
  | `salary.${'view' | 'generate' | 'confirm' | 'settle' | 'export' | 'rate.manage'}`
  | `payroll.${'pay' | 'review' | 'approve' | 'adjust' | 'lock' | 'unlock' | 'reverse'}`
  | 'factory.reports.view'
  | 'reports-center.view'
  | `bookkeeping.${'view' | 'manage'}`
  | 'workshop.manage'
  | 'role.manage'
  | 'factory.settings'
  | 'settings.read'
  | 'setting.manage'
  | `product.${'read' | 'manage' | 'delete'}`
  | `price.${'read' | 'manage'}`
  | 'platform.admin'

/** What a role of the factory's own making can hold, beside the capabilities. */
export type RoleRight =
  | 'attendance'
  | 'attendance_approve'
  | 'salary_view'
  | 'salary_all'
  | 'finance'
  | 'production'
  | 'inventory'
  | 'report'
  | 'export'
  | 'member_view'
  | 'member_mgmt'
  | 'role_mgmt'
  | 'leave_approve'
  | 'contract'
  | 'equipment'
  | 'notify'

/** What pages, menus and the service ask for. */
export type Right = Capability | RoleRight

/** A right that can be handed down, as the service's catalogue describes it. */
export interface CatalogueEntry {
  key: string
  module: string
  /** "read", "write", "manage" or "export". */
  action: string
  /** Where it holds: "factory", "group", "workshop", "warehouse" or "self". */
  default_scope: string
  /** Rights that it needs as well. */
  implies?: string[]
}

/** What a right can be limited to, by the kind of its scope. */
export type ScopeOptions = Record<string, { id: number; name: string }[] | undefined>
