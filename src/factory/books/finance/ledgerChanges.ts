import type { DataChangedType } from '@/core/events'

/** Whatever posts a voucher changes what the accounts tell. */
export const LEDGER_CHANGES: DataChangedType[] = ['finance', 'sales', 'purchase', 'salary']
