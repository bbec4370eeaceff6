import { onlyHere } from '@/core/outbox/outbox'
import { logoutEverywhere } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { confirmed, type Question } from './ask'

interface Leaving {
  question?: Question
  /** What is still to be done as this person. */
  first?: () => Promise<unknown>
}

/** The way out of the account, for every button that leads there. What the device could not store would go with the page. */
export async function signOut({ question, first }: Leaving = {}) {
  const lost = onlyHere.size
  const asked = lost
    ? {
        title: `有 ${lost} 条记录没能存到手机里`,
        message: '它们还没有上传，退出后就会丢失。请先联网，等上传后再退出。',
        confirm: '仍然退出',
        cancel: '先不退出',
        danger: true,
      }
    : question
  if (asked && !(await confirmed(asked))) return
  await first?.()
  onlyHere.clear()
  await logoutEverywhere(useUserStore(), () => hardNavigate('/login'))
}
