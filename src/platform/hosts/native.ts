import { build } from '../page/build'

/** The object that the native shell adds to the page. */
interface ShellBridge {
  isNativePlatform?(): boolean
  getPlatform?(): string
  isPluginAvailable?(name: string): boolean
  PluginHeaders?: { name: string; methods: { name: string }[] }[]
  nativePromise?(plugin: string, operation: string, options?: object): Promise<unknown>
}

const shell = () => (window as { Capacitor?: ShellBridge }).Capacitor

function readOr<T>(read: () => T | undefined, otherwise: T): T {
  try {
    return read() ?? otherwise
  } catch {
    return otherwise
  }
}

/**
 * Whether the page runs in the Android or iOS shell, whatever the build was made for. HarmonyOS has its own
 * bridge.
 */
export const isNativePlatform = () => readOr(() => shell()?.isNativePlatform?.(), false)

/** Returns the shell's platform ("android" or "ios"), or "web" without a shell. */
export function getNativePlatform(): string {
  return readOr(() => (shell() ? shell()?.getPlatform?.() : 'web'), build.target)
}

/** Whether the shell has this plugin. See `hasNativeOperation` for a single operation. */
export const isNativePluginAvailable = (name: string) =>
  readOr(() => shell()?.isPluginAvailable?.(name), false)

export const hasNativeOperation = (plugin: string, operation: string) =>
  readOr(
    () =>
      shell()
        ?.PluginHeaders?.find(({ name }) => name === plugin)
        ?.methods.some(({ name }) => name === operation),
    false,
  )

/**
 * Calls a plugin of the native shell and returns its response. Throws if the shell doesn't have it, or if it
 * fails.
 */
export async function callNativePlugin<Reply>(plugin: string, operation: string, options: object = {}) {
  if (!hasNativeOperation(plugin, operation)) throw new Error(`${plugin}.${operation} is not available`)
  return (await shell()?.nativePromise?.(plugin, operation, options)) as Reply
}

/** True only in a build made for a native shell that really runs inside one. */
export const isNativeApp = () => build.nativeTargets.includes(build.target) && isNativePlatform()

export const loadAppPlugin = () => import('@capacitor/app')
export const loadStatusBarPlugin = () => import('@capacitor/status-bar')
export const loadHapticsPlugin = () => import('@capacitor/haptics')
export const loadSqlitePlugin = () => import('@capacitor-community/sqlite')
