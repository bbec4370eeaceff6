import { flushOutboxWhole, subscribeOutbox, type OutboxItem } from '@/core/outbox/outbox'
import type { JoinedFactory } from '@/core/model/people/staff'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

const isJoining = ({ domain, payload }: OutboxItem) =>
  domain === 'factory.invite-redeem' ||
  (domain === 'employment-invite.respond' && (payload.data as { decision?: string }).decision === 'accept')

/** This page is on its way into the factory already, and needs no word about it. */
export let isEntering = false

async function enterFactory({ factory_id, factory_name, role = 'worker' }: JoinedFactory) {
  isEntering = true
  // What was entered meanwhile belongs to the book that is being left, and goes before the change.
  await flushOutboxWhole()
  useUserStore().setFactoryInfo({ id: factory_id, name: factory_name, role })
  await pause(500)
  hardNavigate('/factory/worker-home')
}

/**
 * Whoever joins a factory starts the whole application again, in there. On a bad line the service may hear of it long
 * after the person pressed: from then on entries would go into the wrong book.
 */
export const followJoining = () =>
  subscribeOutbox(({ phase, item, answer }) => {
    const joined = answer as JoinedFactory | null | undefined
    if (phase === 'acked' && item && joined?.factory_id && isJoining(item)) void enterFactory(joined)
  })
