import type { BackOptions } from './harmony'

/** Answers the HarmonyOS shell's back key, with code that nobody else ever loads; returns the remover. */
export function installHarmonyBackListener(options?: BackOptions) {
  async function back() {
    try {
      const { handleHarmonyBack } = await import('./harmony')
      await handleHarmonyBack(options)
    } catch (failure) {
      console.warn('[back] harmony back handler failed', failure)
    }
  }
  window.addEventListener('kvr-harmony-back', back)
  return () => window.removeEventListener('kvr-harmony-back', back)
}
