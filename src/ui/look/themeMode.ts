import { computed, readonly, ref } from 'vue'
import { localStore } from '@/platform/device/storage'
import { toast as showToast } from '../overlays/toast'

/** The display modes: compact, or with large text and buttons. */
export const THEME_MODE = Object.freeze({ YOUTH: 'youth', ELDER: 'elder' } as const)
export type ThemeMode = (typeof THEME_MODE)[keyof typeof THEME_MODE]

const KEY = 'ui_theme_mode'
const SHORT_LABELS = { youth: '年轻', elder: '适老' }
const LABELS = { youth: '年轻化模式', elder: '适老化模式' }

const isMode = (value: unknown): value is ThemeMode => value === 'youth' || value === 'elder'

const mode = ref<ThemeMode>('youth')

/** Sets the classes that the style sheets use. */
function mark() {
  for (const element of [document.documentElement, document.body]) {
    for (const each of Object.values(THEME_MODE))
      element.classList.toggle(`theme-${each}`, each === mode.value)
    element.dataset.themeMode = mode.value
  }
}

/** Applies the stored display mode. */
export function initThemeMode() {
  const stored = localStore.get(KEY)
  if (isMode(stored)) mode.value = stored
  mark()
}

function setMode(next: ThemeMode, { toast = false } = {}): ThemeMode {
  if (!isMode(next) || next === mode.value) return mode.value
  mode.value = next
  mark()
  localStore.set(KEY, next)
  if (toast) showToast.success(`已切换为${LABELS[next]}`)
  return next
}

const isElder = computed(() => mode.value === 'elder')

/**
 * The display mode of the whole page: compact (`youth`, the default), or with large text and buttons
 * (`elder`).
 */
export const useThemeMode = () => ({
  mode: readonly(mode),
  isElder,
  isYouth: computed(() => !isElder.value),
  modeLabel: computed(() => LABELS[mode.value]),
  modeShortLabel: computed(() => SHORT_LABELS[mode.value]),
  setMode,
  toggleMode: (options?: { toast?: boolean }) => setMode(isElder.value ? 'youth' : 'elder', options),
  THEME_MODE,
})
