import { onUnmounted, ref } from 'vue'
import { formatDate } from '@/core/format/dates'
import { BRAND_SLOGAN } from '@/platform/page/brand'
import { localStore, type SafeStorage } from '@/platform/device/storage'

const SPLASH = { maxPerDay: 3, durationMs: 5000, storageName: 'brand_splash_v1' }

const slides = [
  { main: BRAND_SLOGAN, sub: '工资明细随时查，干多少拿多少' },
  { main: '浪再高，稳住舵', sub: '工人自己报，老板随时看' },
  { main: '一步一步，踏浪而上', sub: '省下算账时间，账目更清楚' },
]

/** Returns the slide for a day. It changes every day. */
export function slideOfDay(day: string) {
  const days = Date.parse(`${day}T00:00:00Z`) / 86_400_000
  return slides[days % slides.length] ?? slides[0]!
}

/** Counts one more showing today. Returns false if the limit is reached or the count can't be stored. */
function countShowing(storage: SafeStorage, day: string): boolean {
  const last = storage.getJson<{ day?: unknown; count?: unknown }>(SPLASH.storageName)
  const count = last?.day === day && typeof last.count === 'number' ? last.count : 0
  return count < SPLASH.maxPerDay && storage.setJson(SPLASH.storageName, { day, count: count + 1 })
}

/** State of the splash screen. `tryShow` shows it for a few seconds, up to three times a day. */
export function useBrandSplash({ storage = localStore, now = () => new Date(), disabled = false } = {}) {
  const today = formatDate(now())
  const visible = ref(false)
  const secondsLeft = ref(SPLASH.durationMs / 1000)
  let end: ReturnType<typeof setTimeout>
  let tick: ReturnType<typeof setInterval>

  function dismiss() {
    clearTimeout(end)
    clearInterval(tick)
    visible.value = false
  }

  function tryShow() {
    if (disabled || !countShowing(storage, today)) return
    visible.value = true
    end = setTimeout(dismiss, SPLASH.durationMs)
    tick = setInterval(() => secondsLeft.value--, 1000)
  }

  onUnmounted(dismiss)
  return { visible, slide: slideOfDay(today), secondsLeft, dismiss, tryShow }
}
