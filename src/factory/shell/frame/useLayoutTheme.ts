import { computed } from 'vue'
import { useUserStore } from '@/core/stores/user'
import { roleOf } from '@/shell/routing/access'
import { useDarkMode } from '@/ui/look/darkMode'
import { useWideWindow } from '@/ui/page/windowWidth'

/**
 * Whether to use the desktop layout, and the dark mode with its switch. Only the boss and office staff get
 * the desktop layout, in a wide window.
 */
export function useLayoutTheme() {
  const user = useUserStore()
  const isWide = useWideWindow()
  const { isDark, toggle } = useDarkMode()
  return {
    // Directors are included, though `isManager` is false for them.
    isDesktop: computed(() => isWide.value && (user.isManager || roleOf(user) === 'director')),
    isDarkMode: isDark,
    toggleDarkMode: toggle,
  }
}
