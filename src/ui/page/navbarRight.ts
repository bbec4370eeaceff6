import type { LucideIcon } from '@lucide/vue'
import { inject, type InjectionKey } from 'vue'

/** What a page shows in the frame's app bar: a title, and one button at the right. */
export interface NavbarButton {
  /** Replaces the title of the route. */
  title?: string
  visible: boolean
  label: string
  type: 'primary' | 'soft' | 'plain' | 'danger'
  icon: LucideIcon | ''
  onClick?: () => void
  /** Leads one level up within the page, in place of the app bar's own way back. */
  back?: () => void
  /** Calls `way` to leave the page. If typed content would be lost, the user is asked first, and can stay. */
  leave?: (way: () => void) => void
}

/** The app bar's contents while a page sets none: the route's title and no button. */
export const emptyNavbarButton = (): NavbarButton => ({
  title: undefined,
  visible: false,
  label: '',
  type: 'primary',
  icon: '',
  onClick: undefined,
  back: undefined,
  leave: undefined,
})

/** Leaves the page by calling `way`. If `button` has a `leave`, the user is asked first. */
export const leaveBy = (way: () => void, button?: NavbarButton) => (button?.leave ? button.leave(way) : way())

/** The frame provides the app bar's contents under this key. */
export const navbarRight: InjectionKey<NavbarButton> = Symbol('navbarRight')

/**
 * The app bar's contents. A page that changes them has to reset them (`emptyNavbarButton`) when it is left.
 * Without a frame, changes have no effect.
 */
export const useNavbarRight = () => inject(navbarRight, emptyNavbarButton, true)
