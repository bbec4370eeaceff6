import { type Ref, ref, watch } from 'vue'
import { useWideWindow } from '@/ui/page/windowWidth'

const GAP = 4
const EDGE = 8
/** With less room below the element, the overlay opens above it if there is more room. */
const ENOUGH = 360
const NARROWEST = 200

/** The CSS position and size of an overlay below or above an element, on the side with enough room. */
export function placeAt(
  { left, right, top, bottom }: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>,
  window: { width: number; height: number },
) {
  const below = window.height - bottom
  const isAbove = below < ENOUGH && top > below
  const isLeft = left + right < window.width
  return {
    [isAbove ? 'bottom' : 'top']: `${(isAbove ? window.height - top : bottom) + GAP}px`,
    [isLeft ? 'left' : 'right']: `${Math.max(EDGE, isLeft ? left : window.width - right)}px`,
    width: `${Math.max(NARROWEST, right - left)}px`,
    maxHeight: `${(isAbove ? top : below) - GAP - EDGE}px`,
  }
}

/**
 * The position of an overlay next to its element in a wide window; undefined on a phone or without an
 * element.
 */
export function usePlaceAt(element: () => Element | null | undefined, open: Ref<boolean>) {
  const isWide = useWideWindow()
  const place = ref<Record<string, string>>()

  watch(
    [open, isWide],
    (_now, _before, whenOver) => {
      if (!open.value) return
      const follow = () => {
        const size = { width: window.innerWidth, height: window.innerHeight }
        const at = isWide.value && element()
        place.value = at ? placeAt(at.getBoundingClientRect(), size) : undefined
      }
      follow()
      window.addEventListener('resize', follow)
      whenOver(() => window.removeEventListener('resize', follow))
    },
    { immediate: true, flush: 'sync' },
  )
  return place
}
