import { shallowReactive } from 'vue'

interface Layer {
  dismiss(): void
  takeFocus(): void
  losesTyping(): boolean
}

/**
 * Open sheets, dialogs and drawers, the topmost last. Only the topmost can be used, by finger, keyboard or
 * screen reader.
 */
export const layers = shallowReactive<Layer[]>([])

/** Whether a sheet or dialog is open. What opens by itself, such as a notice, waits until it is closed. */
export const hasOpenLayer = () => layers.length > 0
