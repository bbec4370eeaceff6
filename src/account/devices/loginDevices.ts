import { serviceNow } from '@/core/clock'
import { formatDate, readDate } from '@/core/format/dates'

/** A device on which the account is, or was, signed in. */
export interface LoginDevice {
  id: number | string
  device_name: string
  platform: string
  created_at: string
  last_active?: string
  is_current: boolean
  /** When the device was signed out. */
  revoked_at?: string | null
}

const PLATFORMS: Record<string, string> = { ios: 'iOS', android: 'Android', web: '网页端' }

export const platformLabel = (platform: string) => PLATFORMS[platform] ?? (platform || '未知')
export const deviceName = ({ device_name }: LoginDevice) => device_name || '未命名设备'
/** The day of a moment, or "-" if there is none. */
export const deviceDay = (moment?: string | null) => formatDate(moment ?? '') || '-'

/**
 * How long ago a moment was, in minutes, hours or days. After 30 days, its date. Returns "-" if there is
 * none.
 */
export function sinceText(moment: string | undefined, now = serviceNow()): string {
  const then = readDate(moment)
  if (!then) return '-'
  const minutes = Math.floor((now - then.getTime()) / 60_000)
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes} 分钟前`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)} 小时前`
  if (minutes < 30 * 24 * 60) return `${Math.floor(minutes / (24 * 60))} 天前`
  return formatDate(then)
}

/** Separates this device, other signed-in devices, and devices that were signed out. */
export const groupDevices = (devices: LoginDevice[]) => ({
  current: devices.find(({ is_current, revoked_at }) => is_current && !revoked_at),
  others: devices.filter(({ is_current, revoked_at }) => !is_current && !revoked_at),
  revoked: devices.filter(({ revoked_at }) => revoked_at),
})
