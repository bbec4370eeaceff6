import type { StatusTable } from '@/ui/lists/StatusTag.vue'

export const CHAIN_STATES: StatusTable = {
  verified: ['已就绪', 'good'],
  pending: ['待完成', 'warn'],
  blocked: ['被阻塞', 'bad'],
  needs_review: ['待复核', 'info'],
}
