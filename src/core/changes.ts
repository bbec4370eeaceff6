import { emitDataChanged, type DataChangedType } from './events'
import { clearGetCache, dropCachedKind } from './http/getCache'

/**
 * The kinds of data that a write changes, by its URL without ids. A URL that isn't listed uses the entry of
 * its parent path. An empty list is for requests that change nothing on other pages, such as reads that are
 * sent as POST.
 */
const CHANGED_AT: Record<string, DataChangedType[]> = {
  '/independent/records': ['record'],
  '/independent/mark-leave': ['record'],
  '/independent/attendance': ['record'],
  '/independent/bonuses': ['record'],
  '/independent/payments': ['record', 'payment'],
  '/independent/payments/preview': [],
  '/independent/supplier': ['payment'],
  '/independent/products': ['product'],
  '/independent/former-pay': ['record', 'profile'],
  '/independent/places': ['place'],
  '/independent/profile': ['profile'],
  '/independent/update-nickname': ['profile'],
  '/independent/salary-settings': ['profile', 'salary'],
  '/independent/user/balance': ['profile', 'bookkeeping'],
  '/bookkeeping': ['bookkeeping'],
  '/borrowing': ['bookkeeping'],
  '/family': ['family'],
  '/memos': ['memo'],

  '/factory/records': ['record', 'inventory'],
  '/factory/production/batch': ['record', 'inventory'],
  '/factory/tickets': ['record'],

  '/factory/products': ['product'],
  '/factory/products/batch-get': [],
  '/factory/product-categories': ['product'],
  '/factory/product-wizard': ['product'],
  '/factory/product-wizard/recipe-check': [],
  '/product-prices': ['product'],
  '/bom': ['product'],
  '/factory/master-data/import': ['product', 'staff', 'inventory'],
  '/factory/master-data/import/preview': [],

  '/factory/staff': ['staff'],
  '/factory/staff/batch-get': [],
  '/factory/groups': ['staff'],
  '/factory/groups/products': ['staff', 'product'],
  '/factory/roles': ['staff'],
  '/factory/role-packs': ['staff'],
  '/factory/permissions': ['staff'],
  '/permissions': ['staff'],
  '/secondments': ['staff', 'hr'],
  '/exits': ['staff', 'hr'],
  '/factory/contracts': ['hr'],
  '/factory/reputation': ['hr'],
  '/factory/work-reports': ['hr'],
  '/factory/shift-handovers': ['hr'],
  '/attendance': ['hr', 'salary'],
  '/attendance/settings': ['settings'],

  '/factory/salaries': ['salary'],
  '/factory/wages': ['salary'],
  '/factory/person-seal': ['salary'],
  '/factory/former-pay': ['salary', 'record', 'hr', 'settings'],
  '/factory/allowances': ['salary'],
  '/factory/salary-tiers': ['salary'],
  '/factory/salary-tiers/prices': ['salary', 'product'],
  '/factory/salary-tiers/batch-adjust': ['salary', 'product'],
  '/factory/salary-tiers/copy-prices': ['salary', 'product'],
  '/factory/salary-tiers/bind-employees': ['salary', 'staff'],
  '/factory/fixed-salary-employees': ['salary', 'staff'],
  '/salary-rate': ['salary'],
  '/salary-rate/tier-prices': ['salary', 'product'],
  '/salary-rate/bindings': ['salary', 'staff'],
  '/salary': ['salary'],

  '/factory/purchases': ['purchase', 'inventory'],
  '/factory/purchase-payables': ['purchase'],
  '/factory/suppliers': ['purchase'],
  '/factory/sales': ['sales', 'inventory'],
  '/factory/sales-receivables': ['sales'],
  '/factory/customers': ['sales'],
  '/factory/finance': ['finance'],
  '/factory/borrowing-requests': ['finance', 'salary'],
  '/account-periods': ['finance'],

  '/factory/inventory': ['inventory'],
  '/factory/batch-inventory': ['inventory'],
  '/factory/multi-warehouse': ['inventory'],
  '/factory/warehouses': ['inventory'],
  '/factory/materials': ['inventory'],
  '/factory/recipe-consumption': ['inventory'],
  '/reports-v2/inventory': ['inventory'],
  '/reports-v2/production/anomalies': [],

  '/factory/dispatch-orders': ['dispatch'],
  '/factory/dispatch-orders/complete': ['dispatch', 'record', 'inventory'],
  '/factory/equipment': ['equipment'],
  '/factory/tool-machines': ['equipment'],
  '/factory/tool-loans': ['equipment', 'inventory'],
  '/factory/tool-issues': ['equipment', 'inventory'],
  '/quality': ['quality'],

  '/factory/settings': ['settings'],
  '/factory/config': ['settings'],
  '/factory/backfill-switch': ['settings'],
  '/apply-template': ['settings', 'product'],
  '/factory/announce': ['announcement'],
  '/factory/announce/read': [],
  '/factory/invite': ['invite'],
  '/factory/invite-codes': ['invite'],
  '/factory/supplier-invite-codes': ['invite'],
}

/**
 * The cached responses that each kind of change makes outdated. The dashboard's are always removed, because
 * it shows some of everything.
 */
const STALE_AFTER: Partial<Record<DataChangedType, string>> = {
  record: 'products',
  product: 'products',
  staff: 'staff',
}

function changedAt(url: string): DataChangedType[] | undefined {
  let address = url.split('?', 1)[0]!.replace(/\/\d+(?=\/|$)/g, '')
  while (address && !CHANGED_AT[address]) address = address.slice(0, address.lastIndexOf('/'))
  return CHANGED_AT[address]
}

/** Whether this file says what a write to this URL changes. */
export const isKnownWrite = (url: string) => changedAt(url) !== undefined

/**
 * Has pages reload the data that an accepted write has changed, whether it was sent at once or later. Does
 * nothing for a URL that changes no known data.
 */
export const announceWrite = (url: string) => announceChanges(changedAt(url) ?? [])

/** Reloads everything that the page shows, without using the cache. */
export function reloadPageData() {
  clearGetCache()
  emitDataChanged('time')
}

/** Removes outdated responses from the cache and has pages reload these kinds of data. */
export function announceChanges(changed: DataChangedType[]) {
  if (changed.length) dropCachedKind('dashboard')
  for (const type of changed) dropCachedKind(STALE_AFTER[type] ?? 'dashboard')
  for (const type of changed) emitDataChanged(type)
}
