import { httpClient as http, path, type WriteOptions } from '../http/client'
import { cachedRead } from '../http/getCache'
import { readAllPages, type ListReply } from '../http/readList'
import * as mirror from '../mirror/localReads'
import { outbox } from '../outbox/outbox'
import type {
  Allowance,
  AuditLogEntry,
  DashboardSummary,
  ExpectedSnapshot,
  FactoryConfig,
  FactoryInviteCode,
  FactorySettings,
  JoinedFactory,
  PayEquityGroup,
  SearchResult,
} from '../model/factory'
import type {
  DispatchOrder,
  FactoryProduct,
  GroupReportResult,
  NewProductionRecord,
  OutputToday,
  PricePreview,
  ProductionRecord,
  ScanResolution,
  ShiftHandoverRecord,
} from '../model/production'
import type {
  ConservationResult,
  ProductDependency,
  RecipeConsumptionPlan,
  RecipeEstimateResult,
  RecipeReferences,
  RecipeReverseResult,
} from '../model/recipes'
import type {
  EffectivePack,
  GroupMembers,
  OrgNode,
  RolePack,
  SecondmentRecord,
  StaffMember,
} from '../model/staff'
import type {
  LowStockRow,
  Material,
  MaterialList,
  MaterialQuery,
  StockHit,
  StockList,
  StockQuery,
  WarehouseInfo,
  WarehouseList,
} from '../model/stock'
import type { NewPurchase, NewSale, PurchaseOrder, SalesOrder } from '../model/trade'
import type { SignInReply } from '../model/user'
import type {
  FactoryBudgets,
  PriceInTier,
  SalaryPreview,
  SalaryStatement,
  SalaryTier,
  TierEmployee,
} from '../model/wages'
import { putStaff, transferStaff } from './staffUpdate'
import type { Id, ReadOptions, Rows } from './types'

type Query = object
type Body = object

const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/** What the client last saw of a row; left out where the caller has no row to show. */
const seen = (snapshot?: unknown) => (isRecord(snapshot) ? { expected_snapshot: snapshot } : {})

interface SalaryQuery {
  month?: string
  page?: number
  pageSize?: number
  /** Past the copy on this device. */
  forceApi?: boolean
}

interface RecordDeletion {
  reason?: string
  delete_reason?: string
  expected_snapshot?: ExpectedSnapshot
  expectedSnapshot?: ExpectedSnapshot
}

/** The reason and the row as last seen, given one by one or as one record. */
function deletionBody(second?: string | RecordDeletion | null, third?: ExpectedSnapshot | null) {
  const given: RecordDeletion = isRecord(second)
    ? second
    : { reason: second ?? '', expected_snapshot: third ?? undefined }
  const reason = String(given.reason || given.delete_reason || '').trim()
  return { reason, ...seen(given.expected_snapshot ?? given.expectedSnapshot) }
}

/** Everything the service answers about one factory. */
export const factoryApi = {
  // Membership and invitations
  register: (body: Body, options?: WriteOptions) =>
    http.post<SignInReply>('/factory/register', body, options),
  createFactory: (body: { factory_name: string }, options?: WriteOptions) =>
    http.post<JoinedFactory>('/factory/create', body, options),
  invite: (options?: WriteOptions) =>
    outbox.post<FactoryInviteCode>('invite.create', '/factory/invite', {}, options),
  join: (code: string, options?: WriteOptions) =>
    outbox.post<JoinedFactory>('factory.invite-redeem', '/factory/invite-codes/redeem', { code }, options),
  leave: (options?: WriteOptions) => http.post('/factory/leave', {}, options),
  async genInviteCode(options?: WriteOptions) {
    const url = '/factory/invite-codes/generate'
    const answer = await outbox.post<{ codes?: FactoryInviteCode[] }>(
      'invite.generate',
      url,
      { count: 1 },
      options,
    )
    const { code = '', expiresAt = '' } = answer?.codes?.[0] ?? {}
    return { code, expires_at: expiresAt }
  },
  supplierInviteCodes: () => http.get<{ list: FactoryInviteCode[] }>('/factory/supplier-invite-codes'),
  generateSupplierInviteCode: (body: Body, options?: WriteOptions) =>
    outbox.post<{ codes: FactoryInviteCode[] }>(
      'invite.supplier-generate',
      '/factory/supplier-invite-codes/generate',
      body,
      options,
    ),
  deleteSupplierInviteCode: (id: Id, options?: WriteOptions) =>
    outbox.delete('invite.supplier-delete', path`/factory/supplier-invite-codes/${id}`, undefined, options),

  // Dashboard, settings and oversight
  dashboard: <T = DashboardSummary>() =>
    cachedRead('dashboard', 'home', () => http.get<T>('/factory/dashboard')),
  search: (text: string) => http.get<{ results: SearchResult[] }>('/factory/search', { params: { q: text } }),
  getSettings: () => http.get<FactorySettings>('/factory/settings'),
  updateSettings: (body: Partial<FactorySettings>, options?: WriteOptions) =>
    http.put('/factory/settings', body, options),
  factoryConfig: () => http.get<FactoryConfig>('/factory/config'),
  setConfig: (key: string, value: string, options?: WriteOptions) =>
    http.put('/factory/config', { updates: { [key]: value } }, options),
  applyTemplate: (templateId: Id, options?: WriteOptions) =>
    http.post<{ template?: string }>('/apply-template', { template_id: templateId }, options),
  getBackfillSwitch: () => http.get<{ enabled: boolean }>('/factory/backfill-switch'),
  setBackfillSwitch: (enabled: unknown, options?: WriteOptions) =>
    http.put('/factory/backfill-switch', { enabled: Boolean(enabled) }, options),
  auditLogs: (query?: Query) => http.get<ListReply<AuditLogEntry>>('/factory/audit-logs', { params: query }),
  setupHealth: (query?: Query) => http.get('/factory/setup-health', { params: query }),
  progressDashboard: (query?: Query) => http.get('/factory/progress/dashboard', { params: query }),

  // Production records and reporting
  submitRecord: (record: NewProductionRecord, options?: WriteOptions) =>
    outbox.post<ProductionRecord>('records.submit', '/factory/records', record, options),
  records: (query: Query = {}, options?: ReadOptions) =>
    http.get<Rows<ProductionRecord>>('/factory/records', { ...options, params: query }),
  updateRecord: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.put('records.update', path`/factory/records/${id}`, body, options),
  deleteRecord: (
    id: Id,
    reason?: string | RecordDeletion | null,
    snapshot?: ExpectedSnapshot | null,
    options?: WriteOptions,
  ) => outbox.delete('records.delete', path`/factory/records/${id}`, deletionBody(reason, snapshot), options),
  updateQuality: (id: Id, quality: string, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.put(
      'records.quality',
      path`/factory/records/${id}/quality`,
      { quality, ...seen(snapshot) },
      options,
    ),
  reworkRecord: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.post('records.rework', path`/factory/records/${id}/rework`, seen(snapshot), options),
  reworkPending: (query?: Query) =>
    http.get<Rows<ProductionRecord>>('/factory/records/rework-pending', { params: query }),
  splitQuality: (id: Id, defectiveQuantity: number, options?: WriteOptions) =>
    http.post(path`/factory/records/${id}/quality-split`, { defective_qty: defectiveQuantity }, options),
  recordsToday: () => http.get<OutputToday>('/factory/records/today'),
  groupRoster: (groupId: Id) =>
    http.get<{ roster: Array<{ id: number; name: string; role?: string }> }>(
      path`/factory/group-roster/${groupId}`,
    ),
  groupReport: <T = GroupReportResult>(body: Body, options?: WriteOptions) =>
    outbox.post<T>('records.group-report', '/factory/records/group-report', body, options),
  groupReportDetail: (id: Id) => http.get(path`/factory/records/group/${id}`),
  workerProducts: () => http.get<{ list: FactoryProduct[] }>('/worker/products'),
  pricePreview: <T = PricePreview>(body: { product_id: Id }, options?: WriteOptions) =>
    http.post<T>('/factory/price-preview', body, options),
  scanCodeResolve: (code: string, options?: WriteOptions) =>
    http.post<ScanResolution | null>('/factory/scan-code/resolve', { code }, options),
  visionWorkReportHint: (body: Body) => http.post('/vision/work-report-hint', body),

  // Staff, organisation, permissions and role packs
  staff: (query: Query = {}, options?: ReadOptions) =>
    cachedRead('staff', JSON.stringify(query), () =>
      http.get<Rows<StaffMember>>('/factory/staff', { ...options, params: query }),
    ),
  staffBatchGet: (ids: Id[] = []) => http.post<Rows<StaffMember>>('/factory/staff/batch-get', { ids }),
  addStaff: (body: Body, options?: WriteOptions) => http.post<StaffMember>('/factory/staff', body, options),
  updateStaff: (id: Id, body: Body, options?: WriteOptions) => putStaff(id, body, options),
  deleteStaff: (id: Id, options?: WriteOptions) =>
    outbox.delete('staff.delete', path`/factory/staff/${id}`, {}, options),
  updateStaffSalaryType: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/staff/${id}`, body, options),
  transferStaff,
  staffRetroPermission: (id: Id, enabled: boolean, options?: WriteOptions) =>
    http.put(path`/factory/staff/${id}/retro-permission`, { enabled }, options),
  /** The workers, each with whether they may record output for past days. */
  async workers() {
    const [workers, allowed] = await Promise.all([
      http.get<{ list?: StaffMember[] }>('/factory/staff/workers'),
      http.get<{ user_ids?: Id[] }>('/factory/retro-permissions').catch(() => null),
    ])
    const allowedIds = new Set((allowed?.user_ids ?? []).map(Number))
    const list = (workers?.list ?? []).map((worker): StaffMember => ({
      ...worker,
      can_retro_record: allowedIds.has(Number(worker.id)) ? 1 : 0,
    }))
    return { list }
  },
  factoryEmployees: () => http.get<Rows<TierEmployee>>('/factory/staff/employees'),
  staffPayEquity: () => http.get<ListReply<PayEquityGroup>>('/factory/staff/pay-equity'),
  groups: (query: Query = {}) =>
    mirror.groups(() => http.get<Rows<OrgNode>>('/factory/groups', { params: query })),
  createGroup: (body: Body, options?: WriteOptions) => http.post<OrgNode>('/factory/groups', body, options),
  updateGroup: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/groups/${id}`, body, options),
  deleteGroup: (id: Id, options?: WriteOptions) => http.delete(path`/factory/groups/${id}`, options),
  groupMembers: (groupId: Id) =>
    mirror.groupMembers(groupId, () => http.get<GroupMembers>(path`/factory/groups/${groupId}/members`)),
  groupMembersV1: (groupId: Id) => factoryApi.groupMembers(groupId),
  addGroupMember: (groupId: Id, body: Body, options?: WriteOptions) =>
    outbox.post('groups.add-member', path`/factory/groups/${groupId}/members`, body, options),
  removeGroupMember: (groupId: Id, userId: Id, options?: WriteOptions) =>
    outbox.delete(
      'groups.remove-member',
      path`/factory/groups/${groupId}/members/${userId}`,
      undefined,
      options,
    ),
  groupsTree: (keyword?: string) =>
    http.get<Rows<OrgNode>>('/groups/tree', { params: keyword ? { keyword } : undefined }),
  leaderCheck: () =>
    http.get<{ is_leader: boolean; group_id?: number | null; group_name?: string | null }>(
      '/factory/groups/leader-check',
    ),
  permissions: () => http.get<{ matrix: Record<string, string[]> }>('/permissions'),
  updatePermission: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/permissions/${id}`, body, options),
  getRolePacks: () => http.get<{ packs: RolePack[] }>('/factory/role-packs'),
  getRolePackEffective: (staffId: Id) =>
    http.get<EffectivePack>(path`/factory/role-packs/effective/${staffId}`),
  updateRolePackIndividual: (
    staffId: Id,
    body: Pick<EffectivePack, 'added' | 'removed'>,
    options?: WriteOptions,
  ) => http.put<{ message?: string }>(path`/factory/role-packs/individual/${staffId}`, body, options),

  // Products, prices and recipes
  products: (query: Query = {}, options?: ReadOptions) =>
    cachedRead('products', JSON.stringify(query), () =>
      http.get<Rows<FactoryProduct>>('/factory/products', { ...options, params: query }),
    ),
  getFactoryProducts: () => http.get<Rows<FactoryProduct>>('/factory/products'),
  productsBatchGet: (ids: Id[] = []) =>
    http.post<Rows<FactoryProduct>>('/factory/products/batch-get', { ids }),
  addProduct: (body: Body, options?: WriteOptions) =>
    http.post<FactoryProduct>('/factory/products', body, options),
  updateProduct: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.put('products.update', path`/factory/products/${id}`, body, options),
  /** Takes the product's row itself too, as the state that the client last saw. */
  deleteProduct(id: Id, body: ExpectedSnapshot | null = {}, options?: WriteOptions) {
    const isRow = isRecord(body) && !body.expected_snapshot && Boolean(body.name || body.status)
    const sent = isRow ? { expected_snapshot: body } : (body ?? {})
    return outbox.delete('products.disable', path`/factory/products/${id}`, sent, options)
  },
  productCategories: () => http.get<Rows<{ id: number; name: string }>>('/factory/product-categories'),
  addProductCategory: (body: { name: string }, options?: WriteOptions) =>
    http.post<{ id: number; name: string }>('/factory/product-categories', body, options),
  updateProductCategory: (id: Id, body: { name: string }, options?: WriteOptions) =>
    http.put(path`/factory/product-categories/${id}`, body, options),
  deleteProductCategory: (id: Id, options?: WriteOptions) =>
    http.delete(path`/factory/product-categories/${id}`, options),
  productDefaultPrices: (query: Query = {}) => http.get('/product-prices', { params: query }),
  batchDefaultPrices: (body: Body, options?: WriteOptions) =>
    http.post('/product-prices/batch', body, options),
  productBomMaterials: <T = unknown>(id: Id) => http.get<T>(path`/factory/products/${id}/bom-materials`),
  productTierPrices: <T = unknown>(id: Id, query?: Query) =>
    http.get<T>(path`/factory/products/${id}/tier-prices`, { params: query }),
  productDependency: <T = ProductDependency>(id: Id) => http.get<T>(path`/factory/products/${id}/dependency`),
  bomMaterialReferences: (itemId: Id) =>
    http.get<RecipeReferences>('/factory/bom-material-references', { params: { material_id: itemId } }),
  productWizard: <T = FactoryProduct>(body: Body, options?: WriteOptions) =>
    http.post<T>('/factory/product-wizard', body, options),
  productWizardRecipeCheck: <T = ConservationResult>(body: Body) =>
    http.post<T>('/factory/product-wizard/recipe-check', body),
  recipeEstimate: <T = RecipeEstimateResult>(body: Body) => http.post<T>('/factory/recipe-estimate', body),
  recipeReverseEstimate: <T = RecipeReverseResult>(body: Body) =>
    http.post<T>('/factory/recipe-reverse', body),
  recipeConsumptionPlan: <T = RecipeConsumptionPlan>(query?: Query) =>
    http.get<T>('/factory/recipe-consumption/plan', { params: query }),
  recipeConsumptionApply: <T = { updated: unknown[] }>(body: Body, options?: WriteOptions) =>
    http.post<T>('/factory/recipe-consumption/apply', body, options),

  // Payroll, allowances and budgets
  salaries: (query: SalaryQuery = {}) => {
    const ask = () => http.get<ListReply<SalaryStatement>>('/factory/salaries', { params: query })
    return query.forceApi ? ask() : mirror.salaries(query, ask)
  },
  /** Every statement of a month as the service has it: who approves or pays must not miss the second page. */
  allSalaries: (query: SalaryQuery) =>
    readAllPages((page) => factoryApi.salaries({ ...query, ...page, forceApi: true })),
  salariesPreview: (query?: { user_id?: Id; month?: string }) =>
    http.get<SalaryPreview>('/factory/salaries/preview', { params: query }),
  generateSalaries: (body: Body = {}, options?: WriteOptions) =>
    http.post<{ count?: number }>('/factory/salaries/generate', body, options),
  lockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/lock`, undefined, options),
  unlockSalary: (id: Id, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}/unlock`, undefined, options),
  reverseSalary: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.post('salary.reverse', path`/factory/salaries/${id}/reverse`, body, options),
  editSalaryDeduction: (id: Id, body: Body = {}, options?: WriteOptions) =>
    http.put(path`/factory/salaries/${id}`, body, options),
  updateWages: (id: Id, body: Body, options?: WriteOptions) =>
    http.put(path`/factory/wages/${id}`, body, options),
  sealPerson: (userId: Id, month: string, reason?: string, options?: WriteOptions) =>
    http.post('/factory/person-seal', { user_id: userId, month, reason }, options),
  unsealPerson: (userId: Id, month: string, reason?: string, options?: WriteOptions) =>
    http.request({
      ...options,
      method: 'delete',
      url: '/factory/person-seal',
      data: { user_id: userId, month, reason },
    }),
  sealedPersons: (month?: string) =>
    http.get('/factory/person-seal', { params: month ? { month } : undefined }),
  allowances: () => http.get<Rows<Allowance>>('/factory/allowances'),
  addAllowance: (body: Omit<Allowance, 'id'>, options?: WriteOptions) =>
    outbox.post<Allowance>('allowances.create', '/factory/allowances', body, options),
  updateAllowance: (id: Id, body: Partial<Allowance>, options?: WriteOptions) =>
    outbox.put<Allowance>('allowances.update', path`/factory/allowances/${id}`, body, options),
  deleteAllowance: (id: Id, options?: WriteOptions) =>
    outbox.delete('allowances.delete', path`/factory/allowances/${id}`, undefined, options),
  factoryBudgets: (query: { period?: string } = {}) =>
    mirror.factoryBudgets(query, () => http.get<FactoryBudgets>('/factory/budgets', { params: query })),

  // Wage tiers
  salaryTiers: () => http.get<Rows<SalaryTier>>('/factory/salary-tiers'),
  factorySalaryTiers: (factoryId: Id) => http.get<Rows<SalaryTier>>(path`/factory/${factoryId}/salary-tiers`),
  createFactorySalaryTier: (factoryId: Id, body: Body, options?: WriteOptions) =>
    outbox.post<SalaryTier>('salary-tiers.create', path`/factory/${factoryId}/salary-tiers`, body, options),
  deleteFactorySalaryTier: (factoryId: Id, tierId: Id, options?: WriteOptions) =>
    outbox.delete(
      'salary-tiers.delete',
      path`/factory/${factoryId}/salary-tiers/${tierId}`,
      undefined,
      options,
    ),
  factorySalaryTierEmployees: (factoryId: Id, tierId: Id) =>
    http.get<Rows<TierEmployee>>(path`/factory/${factoryId}/salary-tiers/${tierId}/employees`),
  bindFactorySalaryTierEmployees: (factoryId: Id, tierId: Id, body: Body, options?: WriteOptions) =>
    outbox.post(
      'salary-tiers.bind-employees',
      path`/factory/${factoryId}/salary-tiers/${tierId}/bind-employees`,
      body,
      options,
    ),
  getFactoryTierPrices: (factoryId: Id, tierId: Id) =>
    http.get<Rows<PriceInTier>>(path`/factory/${factoryId}/salary-tiers/${tierId}/prices`),
  updateFactoryTierPrices: (
    factoryId: Id,
    tierId: Id,
    body: { prices: Array<Pick<PriceInTier, 'id' | 'unit_price'>> },
    options?: WriteOptions,
  ) =>
    outbox.put(
      'salary-tiers.prices.update',
      path`/factory/${factoryId}/salary-tiers/${tierId}/prices`,
      body,
      options,
    ),
  batchAdjustSalaryTier: (factoryId: Id, tierId: Id, body: { factor: number }, options?: WriteOptions) =>
    outbox.post(
      'salary-tiers.batch-adjust',
      path`/factory/${factoryId}/salary-tiers/${tierId}/batch-adjust`,
      body,
      options,
    ),
  copySalaryTierPrices: (
    factoryId: Id,
    tierId: Id,
    body: { source_tier_id: Id; ratio: number },
    options?: WriteOptions,
  ) =>
    outbox.post(
      'salary-tiers.copy-prices',
      path`/factory/${factoryId}/salary-tiers/${tierId}/copy-prices`,
      body,
      options,
    ),
  getFixedSalaryEmployees: (factoryId: Id) =>
    http.get<Rows<TierEmployee>>(path`/factory/${factoryId}/fixed-salary-employees`),
  updateFixedSalaryEmployee: (factoryId: Id, employeeId: Id, body: Body, options?: WriteOptions) =>
    outbox.put(
      'salary-tiers.fixed-salary.update',
      path`/factory/${factoryId}/fixed-salary-employees/${employeeId}`,
      body,
      options,
    ),

  // Secondments, exits, contracts and shift handovers
  secondments: (query: { status?: string; page?: number; pageSize?: number } = {}) =>
    mirror.secondments(query, () => http.get<ListReply<SecondmentRecord>>('/secondments', { params: query })),
  createSecondment: (body: Body, options?: WriteOptions) =>
    outbox.post<SecondmentRecord>('secondments.create', '/secondments', body, options),
  endSecondment: (id: Id, options?: WriteOptions) =>
    outbox.put('secondments.end', path`/secondments/${id}/end`, {}, options),
  exits: (query: Query = {}) => http.get('/exits', { params: query }),
  createExit: (body: Body, options?: WriteOptions) => outbox.post('exits.create', '/exits', body, options),
  reemploy: (id: Id, options?: WriteOptions) =>
    outbox.put('exits.reemploy', path`/exits/${id}/reemploy`, {}, options),
  contracts: (query?: Query) => http.get('/factory/contracts', { params: query }),
  addContract: (body: Body, options?: WriteOptions) =>
    outbox.post('contracts.create', '/factory/contracts', body, options),
  updateContract: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('contracts.update', path`/factory/contracts/${id}`, body, options),
  terminateContract: (id: Id, options?: WriteOptions) =>
    outbox.put('contracts.terminate', path`/factory/contracts/${id}/terminate`, {}, options),
  shiftHandoversToday: () =>
    http.get<{ totalCount: number; shiftStats: Array<{ shift: string; count: number }> }>(
      '/factory/shift-handovers/today',
    ),
  shiftHandovers: (query?: Query) =>
    http.get<ListReply<ShiftHandoverRecord>>('/factory/shift-handovers', { params: query }),
  addShiftHandover: (body: Body, options?: WriteOptions) =>
    outbox.post('shift-handovers.create', '/factory/shift-handovers', body, options),

  // Stock
  inventory: (query: StockQuery = {}) =>
    mirror.inventory(query, () => http.get<StockList>('/factory/inventory', { params: query })),
  inventoryAdjust: (body: Body, options?: WriteOptions) =>
    outbox.post('inventory.adjust', '/factory/inventory/adjust', body, options),
  inventoryLogs: (query?: Query) => http.get('/factory/inventory/logs', { params: query }),
  inventoryLowStock: (query: Query = {}) =>
    http.get<Rows<LowStockRow>>('/factory/inventory/low-stock', { params: query }),
  inventorySearch: (query: Query = {}) =>
    http.get<ListReply<StockHit>>('/factory/inventory/search', { params: query }),
  inventoryMaterials: (query: MaterialQuery = {}) =>
    mirror.inventoryMaterials(query, () =>
      http.get<MaterialList>('/factory/inventory/materials', { params: query }),
    ),
  inventoryWarehouses: (query: { warehouse_id?: Id } = {}) =>
    mirror.inventoryWarehouses(query, () => http.get<WarehouseList>('/factory/inventory/warehouses')),
  materials: (query?: MaterialQuery) => http.get<MaterialList>('/factory/materials', { params: query }),
  addMaterial: (body: Body, options?: WriteOptions) =>
    http.post<Material>('/factory/materials', body, options),
  updateMaterial: (id: Id, body: Body, options?: WriteOptions) =>
    http.put<Material>(path`/factory/materials/${id}`, body, options),
  toggleMaterial: (id: Id, body: { status: string }, options?: WriteOptions) =>
    http.put(path`/factory/materials/${id}`, body, options),
  warehouses: () => mirror.warehouses(() => http.get<WarehouseList>('/factory/warehouses')),
  addWarehouse: (body: { name: string; type: string }, options?: WriteOptions) =>
    http.post<WarehouseInfo>('/factory/warehouses', body, options),
  disableWarehouse: (id: Id, options?: WriteOptions) => http.delete(path`/factory/warehouses/${id}`, options),
  batchInventory: (body: Body, options?: WriteOptions) =>
    outbox.post('batch-inventory.consume', '/factory/batch-inventory/consume', body, options),
  batchInventoryList: <T = unknown>(id: Id) =>
    http.get<{ batches: T[] }>(path`/factory/batch-inventory/${id}`),
  batchInventoryExpiring: <T = unknown>() =>
    http.get<{ batches: T[] }>('/factory/batch-inventory/expiring/all'),

  // Tools and equipment
  toolMachines: () => http.get('/factory/tool-machines'),
  toolMachineCreate: (body: Body, options?: WriteOptions) =>
    http.post('/factory/tool-machines', body, options),
  toolMachineHistory: (id: Id) => http.get(path`/factory/tool-machines/${id}/history`),
  toolLoans: (query: Query = {}) => http.get('/factory/tool-loans', { params: query }),
  toolLoansOutstanding: () => http.get('/factory/tool-loans/outstanding'),
  toolLoanCreate: (body: Body, options?: WriteOptions) => http.post('/factory/tool-loans', body, options),
  toolLoanReturn: (id: Id, body: Body, options?: WriteOptions) =>
    http.post(path`/factory/tool-loans/${id}/returns`, body, options),
  toolIssues: (query: Query = {}) => http.get('/factory/tool-issues', { params: query }),
  toolIssueCreate: (body: Body, options?: WriteOptions) => http.post('/factory/tool-issues', body, options),
  equipment: (query?: Query) => http.get('/factory/equipment', { params: query }),
  addEquipment: (body: Body, options?: WriteOptions) =>
    outbox.post('equipment.create', '/factory/equipment', body, options),
  updateEquipment: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('equipment.update', path`/factory/equipment/${id}`, body, options),
  deleteEquipment: (id: Id, options?: WriteOptions) =>
    outbox.delete('equipment.delete', path`/factory/equipment/${id}`, undefined, options),
  equipmentRepairLogs: (id: Id) => http.get(path`/factory/equipment/${id}/maintenance`),
  equipmentMaintenance: (id: Id, query?: Query) =>
    http.get(path`/factory/equipment/${id}/maintenance`, { params: query }),
  addEquipmentMaintenance: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.post('equipment.maintenance', path`/factory/equipment/${id}/maintenance`, body, options),
  faultTickets: (query?: Query) => http.get('/factory/equipment/fault-tickets', { params: query }),
  updateFaultTicketStatus: (id: Id, body: Body, options?: WriteOptions) =>
    outbox.put('equipment.fault-status', path`/factory/equipment/fault-tickets/${id}/status`, body, options),

  // Dispatch and quality
  dispatchOrders: (query?: Query) =>
    http.get<Rows<DispatchOrder>>('/factory/dispatch-orders/my', { params: query }),
  acceptDispatch: (id: Id, options?: WriteOptions) =>
    http.post(path`/factory/dispatch-orders/${id}/accept`, undefined, options),
  productionGantt: (query?: Query) => http.get('/factory/dispatch-orders/gantt', { params: query }),
  qualityChecks: (query?: Query) => http.get('/quality/checks', { params: query }),
  addQualityCheck: (body: Body, options?: WriteOptions) =>
    outbox.post('quality.checks.create', '/quality/checks', body, options),
  qualityCheckDetail: (id: Id) => http.get(path`/quality/checks/${id}`),

  // Purchases, sales and settlement
  submitPurchase: (purchase: NewPurchase, options?: WriteOptions) =>
    outbox.post<PurchaseOrder>('purchases.create', '/factory/purchases', purchase, options),
  purchases: (query: Query = {}, options?: ReadOptions) =>
    http.get<ListReply<PurchaseOrder>>('/factory/purchases', { ...options, params: query }),
  deletePurchase: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('purchases.reverse', path`/factory/purchases/${id}`, seen(snapshot), options),
  submitSale: (sale: NewSale, options?: WriteOptions) =>
    outbox.post<SalesOrder>('sales.create', '/factory/sales', sale, options),
  sales: (query: Query = {}, options?: ReadOptions) =>
    http.get<ListReply<SalesOrder>>('/factory/sales', { ...options, params: query }),
  deleteSale: (id: Id, snapshot?: ExpectedSnapshot | null, options?: WriteOptions) =>
    outbox.delete('sales.reverse', path`/factory/sales/${id}`, seen(snapshot), options),
  returnSale: (id: Id, body: Body = {}, options?: WriteOptions) =>
    outbox.post('sales.return', path`/factory/sales/${id}/return`, body, options),
  salePrint: (id: Id) => http.get(path`/factory/sales/${id}/print`),
  settlementReminders: (query?: Query) => http.get('/factory/settlement-reminders', { params: query }),
  reconcile: (query?: Query) => http.get('/factory/reconcile', { params: query }),
  cashFlowForecast: (query?: Query) => http.get('/factory/reports/cash-flow-forecast', { params: query }),
}
