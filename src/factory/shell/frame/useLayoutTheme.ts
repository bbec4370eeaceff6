import { computed } from 'vue'
import { useUserStore } from '@/core/stores/user'
import { roleOf } from '@/shell/routing/access'
import { useDarkMode } from '@/ui/look/darkMode'
import { useWideWindow } from '@/ui/page/windowWidth'

/** Who leads a factory gets its desktop form in a wide window; everyone else the phone's, at any width. */
export function useLayoutTheme() {
  const user = useUserStore()
  const isWide = useWideWindow()
  const { isDark, toggle } = useDarkMode()
  return {
    // A director leads the production, though he is no manager by his rights.
    isDesktop: computed(() => isWide.value && (user.isManager || roleOf(user) === 'director')),
    isDarkMode: isDark,
    toggleDarkMode: toggle,
  }
}
