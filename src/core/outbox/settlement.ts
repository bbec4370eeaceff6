import { isLocalReadEnabled, type LocalRows } from '@/core/mirror/localDatabase'
import { hasUnsettledOutbox } from './item'
import { listOutboxItems } from './outbox'

/** How long to wait for the check. It continues in the background, so that a second attempt may succeed. */
const PATIENCE_MS = 6000
const isConfirmed = (db?: LocalRows) =>
  Promise.race([
    import('@/core/mirror/snapshots')
      .then(({ ensureMirrorConfirmed }) => ensureMirrorConfirmed({ db }))
      .catch(() => false),
    new Promise<false>((resolve) => setTimeout(() => resolve(false), PATIENCE_MS)),
  ])

type SettlementBlock = 'outbox_unsettled' | 'sync_incomplete'

/**
 * Whether wages may be paid from this device (`ok`): all its writes have been accepted and, in the native
 * app, its copy of the factory's data is up to date. Otherwise, `reason` says which of them is missing.
 */
export async function checkSettlementReady({
  outboxItems,
  db,
}: { outboxItems?: { status: string }[]; db?: LocalRows } = {}): Promise<{
  ok: boolean
  reason?: SettlementBlock
}> {
  if ((await isLocalReadEnabled()) && !(await isConfirmed(db)))
    return { ok: false, reason: 'sync_incomplete' }
  if (hasUnsettledOutbox(outboxItems ?? (await listOutboxItems())))
    return { ok: false, reason: 'outbox_unsettled' }
  return { ok: true }
}

const BLOCK_TEXT: Record<string, string> = {
  outbox_unsettled: '还有单据未入账，请先到「未入账」处理后再结算',
  sync_incomplete: '首次同步未完成，暂不可结算',
}

/** The message that says why wages can't be paid now, for a `reason` of `checkSettlementReady`. */
export const settlementBlockMessage = (reason?: string) => BLOCK_TEXT[reason ?? ''] ?? '暂不可结算'
