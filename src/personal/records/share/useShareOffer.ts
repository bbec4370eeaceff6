import { getCurrentScope, reactive, ref, shallowRef, watch } from 'vue'
import type { Question } from '@/ui/forms/ask'
import type { ShareCardData } from './shareCardData'

interface Offer {
  question: Question
  /** How long after the entry it is asked. */
  pause: number
  /** Whoever is entering the next record has answered the question by that. */
  isBusy: () => boolean
}

/** After a saved entry: the question whether to show it to others (`ShareOffer`), and the picture for that. */
export function useShareOffer({ question, pause, isBusy }: Offer) {
  const asks = ref(false)
  const showsPoster = ref(false)
  const poster = shallowRef<ShareCardData>()
  const page = getCurrentScope()
  let timer: ReturnType<typeof setTimeout> | undefined

  // On a slow line, the entry may be saved only after the page was left.
  const ask = () => (asks.value = Boolean(page?.active) && !isBusy())
  watch(isBusy, (busy) => busy && (asks.value = false))
  return reactive({
    question,
    asks,
    showsPoster,
    poster,
    offer(data: ShareCardData) {
      poster.value = data
      clearTimeout(timer)
      timer = setTimeout(ask, pause)
    },
    answer(agrees: boolean) {
      asks.value = false
      showsPoster.value = agrees
    },
  })
}
export type ShareOffer = ReturnType<typeof useShareOffer>
