import { getCurrentScope, onScopeDispose } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'
import { addBackStep } from '@/platform/page/backSteps'
import { isLoadingPage } from '@/platform/page/address'
import { askBeforeLeaving } from '@/platform/page/leaving'
import { useTypedContent } from '../overlays/typedContent'
import { useNavbarRight } from '../page/navbarRight'
import { ask } from './ask'

/**
 * For a form on the page itself: asks before the page is left with typed content, until `useSubmit` has saved
 * it. Bind the result to the form element:
 *
 *     const typed = usePageForm()
 *     <form v-bind="typed" @submit.prevent="send">
 */
export function usePageForm() {
  const router = useRouter()
  const bar = useNavbarRight()
  const scope = getCurrentScope()
  const typing = useTypedContent()
  let release: (() => void) | undefined

  async function mayLeave() {
    if (!typing.exists()) return true
    const answer = await ask({
      title: '放弃已填写的内容？',
      message: '还没有保存，离开后要重新填写。',
      confirm: '继续填写',
      cancel: '放弃',
    })
    if (answer !== 'cancel') return false
    typing.forget()
    return true
  }
  const leaveBy = async (way: () => void) => void ((await mayLeave()) && scope?.active && way())

  /** Once something is typed, "back" and the arrow in the app bar ask too. */
  function hold() {
    if (release || !typing.exists()) return
    release = addBackStep(() => void leaveBy(() => router.back()), 'form')
    bar.leave = leaveBy
  }

  typing.begin()
  const stay = askBeforeLeaving(() => !isLoadingPage() && typing.exists())
  // After "back", the browser's address has already changed, and the user has already been asked.
  onBeforeRouteLeave((_, { fullPath }) => router.options.history.location !== fullPath || mayLeave())
  onScopeDispose(() => {
    stay()
    release?.()
    bar.leave = undefined
    typing.end()
  })
  return {
    onFocusin: typing.noteFocus,
    onInput(event: Event) {
      typing.noteTyping(event)
      hold()
    },
  }
}
