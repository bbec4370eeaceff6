import { ref } from 'vue'
import { localStore } from '@/platform/device/storage'

const KEY = 'dark_mode'
const systemPrefersDark = () => window.matchMedia('(prefers-color-scheme: dark)')

/** The user's own choice, or else the phone's setting. */
const chosenOrSystem = () => {
  const chosen = localStore.get(KEY)
  return chosen == null ? systemPrefersDark().matches : chosen === 'true'
}

const isDark = ref(false)

/** The class is also set on the root element, where the component library computes its colours. */
function show(dark: boolean) {
  isDark.value = dark
  const { documentElement: root, body } = document
  for (const element of [root, body]) element.classList.toggle('dark-mode', dark)
  root.style.colorScheme = dark ? 'dark' : 'light'
}

/**
 * Applies the stored choice or, without one, the phone's setting and its changes. Returns a function that
 * stops this.
 */
export function followDarkMode(): () => void {
  const system = systemPrefersDark()
  const follow = () => show(chosenOrSystem())
  follow()
  system.addEventListener('change', follow)
  return () => system.removeEventListener('change', follow)
}

/** Whether dark mode is on, and a function that switches it and stores the choice. */
export function useDarkMode() {
  isDark.value = chosenOrSystem()
  return {
    isDark,
    toggle() {
      show(!isDark.value)
      localStore.set(KEY, String(isDark.value))
    },
  }
}
