import { build } from './build'

/** What the native shell puts on the page. */
interface ShellBridge {
  isNativePlatform?(): boolean
  getPlatform?(): string
  isPluginAvailable?(name: string): boolean
}

const shell = () => (window as { Capacitor?: ShellBridge }).Capacitor

/** Build targets that are made to run inside the native shell. */
const NATIVE_TARGETS = (import.meta.env.VITE_NATIVE_TARGETS ?? 'android').split(',')

function ask<T>(question: () => T | undefined, otherwise: T): T {
  try {
    return question() ?? otherwise
  } catch {
    return otherwise
  }
}

export const isNativePlatform = () => ask(() => shell()?.isNativePlatform?.(), false)

export function getNativePlatform(): string {
  return ask(() => (shell() ? shell()?.getPlatform?.() : 'web'), build.target)
}

export const isNativePluginAvailable = (name: string) => ask(() => shell()?.isPluginAvailable?.(name), false)

/** True only in a build made for a native shell that really runs inside one. */
export const isNativeApp = () => NATIVE_TARGETS.includes(build.target) && isNativePlatform()

export const loadAppPlugin = () => import('@capacitor/app')
export const loadStatusBarPlugin = () => import('@capacitor/status-bar')
export const loadHapticsPlugin = () => import('@capacitor/haptics')
