import type { DataChangedType } from '@/core/events'

/** Kinds of changes that can post vouchers. Pages that show the accounts reload after them. */
export const LEDGER_CHANGES: DataChangedType[] = ['finance', 'sales', 'purchase', 'salary']
