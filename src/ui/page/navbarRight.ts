import type { LucideIcon } from '@lucide/vue'
import { inject, type InjectionKey } from 'vue'
import type { IconName } from './AppIcon.vue'

/** One button at the right of the frame's bar; the page in the frame fills it. */
export interface NavbarButton {
  visible: boolean
  label: string
  type: 'primary' | 'soft' | 'plain' | 'danger'
  icon: IconName | LucideIcon | ''
  onClick?: () => void
}

export const emptyNavbarButton = (): NavbarButton => ({
  visible: false,
  label: '',
  type: 'primary',
  icon: '',
  onClick: undefined,
})

export const navbarRight: InjectionKey<NavbarButton> = Symbol('navbarRight')

export const useNavbarRight = () => inject(navbarRight, emptyNavbarButton, true)
