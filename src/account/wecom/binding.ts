import { sessionStore } from '@/platform/device/storage'

const BINDING = 'wecom_binding'

/** A WeCom identity that isn't linked to an account yet. */
interface Binding {
  ticket: string
  /** The user's name in WeCom. */
  name?: string
}

/**
 * Stores the ticket for the next page in `sessionStorage`, and returns whether that worked. It must not be in
 * an address: a link would tie the sender's WeCom identity to the account of the person who opens it.
 */
export const storeBinding = (binding: Binding) => sessionStore.setJson(BINDING, binding)
export const storedBinding = () => sessionStore.getJson<Binding>(BINDING)
export const deleteBinding = () => sessionStore.remove(BINDING)
