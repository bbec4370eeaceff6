import type { BackOptions } from './harmony'

/**
 * Handles the HarmonyOS back key, with code that is loaded on first use. Returns a function that stops this.
 */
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
