import { flushOutbox, isEntry, listOutboxItems, unstoredKeys } from '@/core/outbox/outbox'
import { logoutEverywhere } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { toast } from '../overlays/toast'
import { ask, confirmed, type Question } from './ask'

/** How long signing out waits for the last uploads. */
const MAX_UPLOAD_MS = 3000

const countWaiting = async () =>
  (await listOutboxItems().catch(() => [])).filter((item) => item.status !== 'rejected' && isEntry(item))
    .length

/**
 * Tries for a few seconds to upload waiting entries, and returns how many are left, without refused ones.
 * They stay on this device until the same user signs in again.
 */
export async function countUnsent(): Promise<number> {
  if (!(await countWaiting())) return 0
  const end = toast.loading('正在上传…')
  await Promise.race([
    flushOutbox().catch(() => undefined),
    new Promise((late) => setTimeout(late, MAX_UPLOAD_MS)),
  ])
  end()
  return countWaiting()
}

interface SignOutOptions {
  /** Asked if all entries are uploaded. */
  question?: Question
  /**
   * The user chose to sign out, which is assumed if there is a `question`. Waiting entries are uploaded first,
   * with a warning if some are left.
   */
  isChosen?: boolean
  /** Runs before signing out, while the session is still valid. */
  first?: () => Promise<unknown>
}

/** The warning if signing out would lose entries or leave them on the device; undefined if there are none. */
async function warningOf(isChosen: boolean): Promise<Question | undefined> {
  const lost = unstoredKeys.size
  if (lost)
    return {
      title: `有 ${lost} 条记录没能存到手机里`,
      message: '它们还没有上传，退出后就会丢失。请先联网，等上传后再退出。',
    }
  const unsent = isChosen ? await countUnsent() : 0
  if (!unsent) return undefined
  return {
    title: `有 ${unsent} 条记录还没上传`,
    message:
      '退出后它们留在本机，要等您下次在本机登录才会上传。请先联网上传，传不上去的到「未入账单据」里处理。',
  }
}

/**
 * Signs the user out and opens the sign-in page, unless the user cancels: first asks the `question`, or warns
 * of entries that would be lost. If the user chose to sign out (`isChosen`), it also warns of entries that
 * aren't uploaded yet.
 */
export async function signOut({ question, isChosen = Boolean(question), first }: SignOutOptions = {}) {
  const warning = await warningOf(isChosen)
  if (warning) {
    const answer = await ask({ ...warning, confirm: '先不退出', cancel: '仍然退出' })
    if (answer !== 'cancel') return
  } else if (question && !(await confirmed(question))) return
  await first?.()
  unstoredKeys.clear()
  await logoutEverywhere(useUserStore(), () => hardNavigate('/login'))
}
