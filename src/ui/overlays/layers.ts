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

/** Whether a sheet, dialog or drawer is open. Notices that open by themselves wait until it is closed. */
export const hasOpenLayer = () => layers.length > 0
