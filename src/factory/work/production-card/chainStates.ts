import type { StatusTable } from '@/ui/lists/StatusTag.vue'

/** Labels and colours for the states of the production chain and its checks. */
export const CHAIN_STATES: StatusTable = {
  verified: ['已就绪', 'good'],
  pending: ['待完成', 'warn'],
  blocked: ['被阻塞', 'bad'],
  needs_review: ['待复核', 'info'],
}
