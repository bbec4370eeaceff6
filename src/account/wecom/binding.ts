import { sessionStore } from '@/platform/device/storage'

const BINDING = 'wecom_binding'

/** A WeCom identity that isn't linked to an account yet. */
interface Binding {
  ticket: string
  /** The user's name in WeCom. */
  name?: string
}

/**
 * Passes the ticket on within this window, never in an address. In a link, it would tie the sender's WeCom
 * identity to the account of the person who opens it.
 */
export const holdBinding = (binding: Binding) => sessionStore.setJson(BINDING, binding)
/** The ticket passed on by `holdBinding`, or undefined if there is none. */
export const heldBinding = () => sessionStore.getJson<Binding>(BINDING)
export const dropBinding = () => sessionStore.remove(BINDING)
