import type { DataChangedType } from '@/core/events'

/** Whatever posts a voucher changes what the accounts tell. */
export const BOOKED: DataChangedType[] = ['finance', 'sales', 'purchase', 'salary']
