import { isNativePlatform, loadHapticsPlugin } from './native'

/**
 * Vibrates briefly, with the shell's haptics or else the browser's vibration, for which `pulse` is the
 * duration in milliseconds.
 */
export async function vibrate(pulse: number | number[] = 10) {
  try {
    if (isNativePlatform()) {
      const { Haptics, ImpactStyle } = await loadHapticsPlugin()
      await Haptics.impact({ style: ImpactStyle.Light })
      return
    }
  } catch {
    // Falls back to the browser's vibration.
  }
  navigator.vibrate?.(pulse)
}

/**
 * Device functions that work in browsers and native shells. Their code is loaded on first use. If the user
 * cancels, `scanBarcode` returns an empty string, and the functions for images throw.
 */
export const useNative = () => ({
  isNative: isNativePlatform(),
  takePhoto: async () => (await import('../device/photos')).takePhoto(),
  pickImage: async () => (await import('../device/photos')).pickImage(),
  vibrate,
  scanBarcode: async () => (await import('../device/scanner')).scanBarcode(),
})
