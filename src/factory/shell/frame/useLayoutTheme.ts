import { computed } from 'vue'
import { useUserStore } from '@/core/stores/user'
import { roleOf } from '@/shell/routing/access'
import { useDarkMode } from '@/ui/look/darkMode'
import { useWideWindow } from '@/ui/page/windowWidth'

/**
 * Whether to use the desktop layout, and the dark mode with its switch. A wide window gets the desktop layout,
 * except for workers and team leaders.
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
