import { localStore } from '@/platform/device/storage'
import { deviceName, devicePlatform } from '@/core/model/deviceName'

/** Created once and stored, so that the device appears only once in the list of signed-in devices. */
function deviceId(): string {
  const kept = localStore.get('tlx_device_id')
  if (kept) return kept
  const made = `dev_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
  localStore.set('tlx_device_id', made)
  return made
}

/** This device's id, name and platform for the list of signed-in devices. */
export const describeDevice = () => ({
  device_id: deviceId(),
  device_name: deviceName(navigator.userAgent),
  platform: devicePlatform(navigator.userAgent),
})
