import { getCurrentScope, reactive, ref, shallowRef } from 'vue'
import { confirmed, type Question } from '@/ui/forms/ask'
import type { ShareCardData } from './shareCardData'

interface Offer {
  question: Question
  /** How long after the entry it is asked. */
  pause: number
  /** Whoever is entering the next record already has other things to do. */
  isBusy: () => boolean
}

/** After a saved entry: the question whether to show it to others, and the picture for that. */
export function useShareOffer({ question, pause, isBusy }: Offer) {
  const showsPoster = ref(false)
  const poster = shallowRef<ShareCardData>()
  const page = getCurrentScope()
  let timer: ReturnType<typeof setTimeout> | undefined

  async function ask() {
    // On a slow line, the entry may be saved only after the page was left.
    if (page?.active && !isBusy()) showsPoster.value = await confirmed(question)
  }
  return reactive({
    showsPoster,
    poster,
    offer(data: ShareCardData) {
      poster.value = data
      clearTimeout(timer)
      timer = setTimeout(ask, pause)
    },
  })
}
