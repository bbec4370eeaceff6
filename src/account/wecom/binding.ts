import { sessionStore } from '@/platform/device/storage'

const BINDING = 'wecom_binding'

/** A WeCom identity that nobody has tied to an account yet. */
interface Binding {
  ticket: string
  /** As its people know it. */
  name?: string
}

/**
 * The ticket goes from page to page within this window and never by an address: by a link that somebody has sent, his
 * WeCom would be tied to the account of whoever opens it.
 */
export const holdBinding = (binding: Binding) => sessionStore.setJson(BINDING, binding)
export const heldBinding = () => sessionStore.getJson<Binding>(BINDING)
export const dropBinding = () => sessionStore.remove(BINDING)
