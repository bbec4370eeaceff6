import { isLocalReadEnabled, type LocalRows } from '@/core/mirror/localDatabase'
import { confirmCopy } from '@/core/mirror/sync'
import { hasUnsettledOutbox } from './item'
import { listOutboxItems } from './outbox'

type SettlementBlock = 'outbox_unsettled' | 'sync_incomplete'

/** Whether wages may be paid from this device: everything written here has arrived, and everything there is known. */
export async function checkSettlementReady({
  outboxItems,
  db,
}: { outboxItems?: { status: string }[]; db?: LocalRows } = {}): Promise<{
  ok: boolean
  reason?: SettlementBlock
}> {
  if ((await isLocalReadEnabled()) && !(await confirmCopy({ db }).catch(() => false)))
    return { ok: false, reason: 'sync_incomplete' }
  if (hasUnsettledOutbox(outboxItems ?? (await listOutboxItems())))
    return { ok: false, reason: 'outbox_unsettled' }
  return { ok: true }
}

const BLOCK_TEXT: Record<string, string> = {
  outbox_unsettled: '还有单据未入账，请先到「未入账」处理后再结算',
  sync_incomplete: '首次同步未完成，暂不可结算',
}

export const settlementBlockMessage = (reason?: string) => BLOCK_TEXT[reason ?? ''] ?? '暂不可结算'
