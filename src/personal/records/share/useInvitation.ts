/*
 * Loads an invitation of one of two kinds and offers ways to send or copy it. Both loaders return
 * the same shape, from which the message texts are computed, so the code after loading differs
 * only in how it sends. send picks the sender for the kind, guards against repeated presses and
 * turns errors into toasts. It does nothing until an invitation has been loaded.
 */
import { computed, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { staffApi } from '@/core/api/factory/people'
import { formatDateTime } from '@/core/format/dates'
import { errorText } from '@/core/http/errors'
import { useUserStore } from '@/core/stores/user'
import { copyText } from '@/platform/device/clipboard'
import { isInMpWebView } from '@/platform/wechat/miniProgram'
import { nativeShareOk } from '@/platform/wechat/wechatShare'
import { useLatest } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { referralCode, registerLink } from './inviteLink'
import { INVITE_WORDS, type InviteKind } from './inviteTexts'
import { copyTextWithLink, joinTextAndLink, shareInviteLink } from './shareInviteLink'

interface InviteCode {
  code: string
  /** When the code expires. */
  until?: string
  /** Empty inside a mini-program, which creates the link itself. */
  link: string
}

/**
 * Reuses the factory's current code and generates one only if there is none. The code and its
 * expiry are each read under two field names, as a response may use either.
 */
async function factoryInvitation(): Promise<InviteCode> {
  const currentCode = await staffApi.getInviteCode()
  const hasCode = Boolean(currentCode?.code || currentCode?.invite_code)
  const valid = hasCode ? currentCode : (await staffApi.generateInviteCode(1)).codes[0]
  const code = valid?.code || valid?.invite_code
  // Also reached when the list of generated codes is empty.
  if (!code) throw new Error('未生成入厂邀请码')
  return { code, link: registerLink(code), until: formatDateTime(valid?.expires_at ?? valid?.expiresAt) }
}

/**
 * Inside a mini-program the user's own code is enough, and it is requested only if unknown.
 * Elsewhere a link is required, and the code returned with it takes precedence over the user's
 * own.
 */
async function personalInvitation(ownCode: string): Promise<InviteCode> {
  if (isInMpWebView()) return { code: ownCode || (await independentApi.getShareCode()).share_code, link: '' }
  const { url, ref } = await independentApi.getMiniInviteLink()
  if (!url) throw new Error('未生成小程序邀请链接')
  return { code: ref || ownCode, link: url }
}

/**
 * An invitation to the user's factory, or a recommendation of the application. If the factory has no valid
 * code, loading the invitation creates one.
 */
export function useInvitation(kind: InviteKind) {
  const user = useUserStore()
  const words = INVITE_WORDS[kind]
  // The user's code is read when loading runs, not when the composable is set up.
  const invitation = useLatest(() =>
    kind === 'factory' ? factoryInvitation() : personalInvitation(referralCode(user.userInfo)),
  )
  // Until the invitation is loaded, the messages are built without a code.
  const messages = computed(() => words.messages(invitation.data?.code ?? ''))

  // Sharing and cancelling end without a toast. A failure is thrown, so that send reports it.
  async function sendPersonal({ code, link }: InviteCode) {
    const desc = messages.value[0]!.text
    const end = await shareInviteLink({ title: words.linkTitle, desc, url: link, ref: code })
    if (end === 'wechat-guide') toast.info('已准备好，请点右上角“…”发送给微信好友或群')
    if (end === 'copied') toast.info('系统分享不可用，文案和邀请链接已复制')
    if (end === 'failed') throw new Error('分享未完成，请稍后重试')
  }

  /** If the user closes the share panel, the text is copied instead. */
  async function sendFactory({ code, link }: InviteCode) {
    const desc = messages.value[0]!.text
    // An error is shown at once and then counts as "not shared", so the text is still copied
    // below.
    const sent = await nativeShareOk({ title: words.linkTitle, desc, url: link }).catch(
      (failure: unknown) => {
        toast.fail(errorText(failure, '分享未完成，请稍后重试'))
        return false
      },
    )
    if (sent) return
    const isCopied = await copyText(joinTextAndLink(desc, link))
    // If copying fails too, the toast shows the code so that the user can pass it on by hand.
    toast.info(isCopied ? '已复制到剪贴板' : `请手动复制：${code}`)
  }

  const busy = ref(false)
  async function send() {
    // The flag is checked and set before the first await, so a second press can't start another
    // share. It is released even after an error.
    if (busy.value || !invitation.data) return
    busy.value = true
    try {
      await (kind === 'factory' ? sendFactory : sendPersonal)(invitation.data)
    } catch (failure) {
      // Errors marked as silent end the attempt without a message.
      const isSilent = (failure as { silent?: boolean }).silent
      if (!isSilent) toast.fail(errorText(failure, '分享未完成，请稍后重试'))
    } finally {
      busy.value = false
    }
  }

  // Independent of the busy flag, so it also works while sharing is in progress. A link that the
  // text already contains isn't added again.
  async function copy(text: string) {
    if (await copyTextWithLink(text, invitation.data?.link ?? '')) toast.success('文案和邀请链接已复制')
    else toast.fail('复制失败，请手动复制')
  }

  return { words, invitation, messages, busy, send, copy }
}
