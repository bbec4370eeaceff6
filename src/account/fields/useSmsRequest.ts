import { computed, onScopeDispose, reactive, ref } from 'vue'

const PAUSE_S = 60

/**
 * Requests SMS codes, one at a time. After a code was sent (`send` returned true), `secondsLeft` counts down
 * a minute, during which the caller disables its button. The countdown uses the clock, because timers stop
 * while the user is in the messages app.
 */
export function useSmsRequest(send: () => Promise<boolean>) {
  const sending = ref(false)
  const until = ref(0)
  const now = ref(0)
  const secondsLeft = computed(() => Math.max(0, Math.ceil((until.value - now.value) / 1000)))
  let timer: ReturnType<typeof setInterval> | undefined

  function tick() {
    now.value = Date.now()
    if (!secondsLeft.value) clearInterval(timer)
  }

  async function request() {
    if (sending.value) return
    sending.value = true
    try {
      if (!(await send())) return
      until.value = Date.now() + PAUSE_S * 1000
      clearInterval(timer)
      timer = setInterval(tick, 1000)
      tick()
    } finally {
      sending.value = false
    }
  }

  onScopeDispose(() => clearInterval(timer))
  return reactive({ sending, secondsLeft, request })
}
