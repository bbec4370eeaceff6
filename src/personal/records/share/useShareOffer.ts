import { getCurrentScope, reactive, ref, shallowRef, watch } from 'vue'
import type { Question } from '@/ui/forms/ask'
import type { ShareCardData } from './shareCardData'

interface Offer {
  question: Question
  /** How long to wait after the record is saved, in milliseconds. */
  pause: number
  /** Whether the user is already entering the next record. Then the question isn't asked. */
  isBusy: () => boolean
}

/**
 * After `offer` is called with the data of a saved record, asks in `ShareOffer.vue` whether to share it. If
 * the user agrees, opens a poster.
 */
export function useShareOffer({ question, pause, isBusy }: Offer) {
  /** Whether the question is shown. */
  const isOpen = ref(false)
  const showsPoster = ref(false)
  const poster = shallowRef<ShareCardData>()
  const page = getCurrentScope()
  let timer: ReturnType<typeof setTimeout> | undefined

  // On a slow connection, the user may have left the page before the record is saved.
  const ask = () => (isOpen.value = Boolean(page?.active) && !isBusy())
  watch(isBusy, (busy) => busy && (isOpen.value = false))
  return reactive({
    question,
    isOpen,
    showsPoster,
    poster,
    offer(data: ShareCardData) {
      poster.value = data
      clearTimeout(timer)
      timer = setTimeout(ask, pause)
    },
    answer(agrees: boolean) {
      isOpen.value = false
      showsPoster.value = agrees
    },
  })
}
export type ShareOffer = ReturnType<typeof useShareOffer>
