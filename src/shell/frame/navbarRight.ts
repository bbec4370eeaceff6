import { inject, type InjectionKey } from 'vue'

/** One button at the right of the personal layout's bar; the page in the layout fills it. */
export interface NavbarButton {
  visible: boolean
  label: string
  type: 'primary' | 'soft' | 'plain' | 'danger'
  /** A name of the shared icon set. */
  icon: string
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
