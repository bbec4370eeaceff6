import { flushOutboxWhole, subscribeOutbox, type OutboxItem } from '@/core/outbox/outbox'
import type { JoinedFactory } from '@/core/model/people/staff'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const isJoining = ({ domain, payload }: OutboxItem) =>
  domain === 'factory.invite-redeem' ||
  (domain === 'employment-invite.respond' && (payload.data as { decision?: string }).decision === 'accept')

/** Whether this page is already opening the new factory, so that no other code reports the change. */
export let isOpeningFactory = false

async function enterFactory({ factory_id, factory_name, role = 'worker' }: JoinedFactory) {
  isOpeningFactory = true
  // Earlier entries belong to the former ledger and are sent before the change.
  await flushOutboxWhole()
  useUserStore().setFactoryInfo({ id: factory_id, name: factory_name, role })
  await pause(500)
  hardNavigate('/factory/worker-home')
}

/**
 * Watches the outbox, and reloads the application in the new factory as soon as the service has accepted that
 * the user joins it. Earlier entries are sent first, because they belong to the former ledger.
 */
export const openFactoryAfterJoining = () =>
  subscribeOutbox(({ phase, item, response }) => {
    const joined = response as JoinedFactory | null | undefined
    if (phase === 'acked' && item && joined?.factory_id && isJoining(item)) void enterFactory(joined)
  })
