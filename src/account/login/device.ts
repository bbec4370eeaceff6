import { localStore } from '@/platform/device/storage'
import { deviceName, devicePlatform } from '@/core/model/deviceName'

/** Created once and stored, so that the device appears only once in the list of signed-in devices. */
function deviceId(): string {
  const storedId = localStore.get('tlx_device_id')
  if (storedId) return storedId
  const newId = `dev_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
  localStore.set('tlx_device_id', newId)
  return newId
}

/** This device's id, name and platform for the list of signed-in devices. */
export const describeDevice = () => ({
  device_id: deviceId(),
  device_name: deviceName(navigator.userAgent),
  platform: devicePlatform(navigator.userAgent),
})
