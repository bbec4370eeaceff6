import { shallowReactive } from 'vue'

interface Layer {
  dismiss(): void
  takeFocus(): void
  losesTyping(): boolean
}

/** What lies over the page, the topmost last: that one alone can be reached, by finger, key or screen reader. */
export const layers = shallowReactive<Layer[]>([])

/** Whether somebody is in a sheet or dialog: whatever comes by itself, such as a notice, waits until they are done. */
export const hasOpenLayer = () => layers.length > 0
