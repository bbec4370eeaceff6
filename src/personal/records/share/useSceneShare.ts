import { ref } from 'vue'
import { shareApi } from '@/core/api/share'
import { errorText } from '@/core/http/errors'
import { useUserStore } from '@/core/stores/user'
import { copyText } from '@/platform/device/clipboard'
import { nativeShare } from '@/platform/wechat/wechatShare'
import { toast } from '@/ui/overlays/toast'
import { sceneLink } from './inviteLink'
import { sceneText } from './sceneTexts'

/** Recommends the application through the system's share panel, or by copying a text. */
export function useSceneShare(scene: () => string) {
  const user = useUserStore()
  const busy = ref(false)
  /** Kept until sharing succeeds, because after waiting for a new one, a retry couldn't open the share panel. */
  let token = ''

  async function shareNow() {
    token ||= (await shareApi.createShareIntent(scene())).token
    const [desc, url] = [sceneText(scene()), sceneLink(scene(), token, user.userInfo)]
    const end = await nativeShare({ title: 'Kelvra', desc, url })
    if (end === 'cancelled') return
    if (end === 'failed') throw new Error('分享失败，请重试')
    if (end === 'unavailable') {
      if (!(await copyText(`${desc}\n${url}`))) throw new Error('share unavailable')
      toast.success('分享内容已复制')
    }
    token = ''
  }

  async function share() {
    if (busy.value) return
    busy.value = true
    try {
      await shareNow()
    } catch (failure) {
      toast.fail(errorText(failure, '分享失败'))
    } finally {
      busy.value = false
    }
  }
  return { busy, share }
}
