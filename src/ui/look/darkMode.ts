import { ref } from 'vue'
import { localStore } from '@/platform/device/storage'

const KEY = 'dark_mode'
const systemPrefersDark = () => window.matchMedia('(prefers-color-scheme: dark)')

/** The worker's own choice; without one, the phone's. */
const chosenOrSystem = () => {
  const chosen = localStore.get(KEY)
  return chosen == null ? systemPrefersDark().matches : chosen === 'true'
}

const isDark = ref(false)

/** The mark stands on the root as well, where the component kit works out its own colours. */
function show(dark: boolean) {
  isDark.value = dark
  const { documentElement: root, body } = document
  for (const element of [root, body]) element.classList.toggle('dark-mode', dark)
  root.style.colorScheme = dark ? 'dark' : 'light'
}

/** Follows the stored choice and, while there is none, the phone; returns what ends it. */
export function followDarkMode(): () => void {
  const system = systemPrefersDark()
  const follow = () => show(chosenOrSystem())
  follow()
  system.addEventListener('change', follow)
  return () => system.removeEventListener('change', follow)
}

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
