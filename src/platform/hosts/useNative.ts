import { isNativePlatform, loadHapticsPlugin } from './native'

/** A short touch signal: the shell's haptics, else the device's vibration. */
export async function vibrate(pulse: number | number[] = 10) {
  try {
    if (isNativePlatform()) {
      const { Haptics, ImpactStyle } = await loadHapticsPlugin()
      await Haptics.impact({ style: ImpactStyle.Light })
      return
    }
  } catch {
    // The device may still vibrate by itself.
  }
  navigator.vibrate?.(pulse)
}

/** One way to take a photo, pick an image, vibrate and scan, whatever the application runs in. */
export const useNative = () => ({
  isNative: isNativePlatform(),
  takePhoto: async () => (await import('../device/photos')).takePhoto(),
  pickImage: async () => (await import('../device/photos')).pickImage(),
  vibrate,
  scanBarcode: async () => (await import('../device/scanner')).scanBarcode(),
})
