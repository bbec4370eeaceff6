import type { LucideIcon } from '@lucide/vue'
import { inject, type InjectionKey } from 'vue'

/** What the page in a frame puts into the frame's bar: one button at the right, and a title of its own. */
export interface NavbarButton {
  /** In place of the title that belongs to the address. */
  title?: string
  visible: boolean
  label: string
  type: 'primary' | 'soft' | 'plain' | 'danger'
  icon: LucideIcon | ''
  onClick?: () => void
  /** Leads one step up within the page, where the frame's own way back would leave it. */
  back?: () => void
  /** Asks whoever would lose something by it, and then takes the frame's own way back. */
  leave?: (way: () => void) => void
}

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

/** Takes a way off the page, unless the person would rather stay. */
export const leaveBy = (way: () => void, button?: NavbarButton) => (button?.leave ? button.leave(way) : way())

export const navbarRight: InjectionKey<NavbarButton> = Symbol('navbarRight')

export const useNavbarRight = () => inject(navbarRight, emptyNavbarButton, true)
