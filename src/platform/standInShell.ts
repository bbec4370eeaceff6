import { build } from './build'

type Operation = (options: Record<string, unknown>) => unknown

/** What the native shell offers, by plugin and operation; a test answers, throws or never ends. */
export type StandInPlugins = Record<string, Record<string, Operation>>

/**
 * A native shell for tests, seen by the page as the real one is. Loaded plugin modules keep the shell they were loaded
 * with, so a test that uses them resets its modules first. Returns what takes the shell away.
 */
export function installNativeShell(plugins: StandInPlugins = {}, platform: 'android' | 'ios' = 'android') {
  const page = window as { Capacitor?: object; androidBridge?: object }
  const before = { Capacitor: page.Capacitor, androidBridge: page.androidBridge, target: build.target }
  const headerOf = ([name, operations]: [string, object]) => ({
    name,
    methods: Object.keys(operations).map((operation) => ({ name: operation, rtype: 'promise' })),
  })
  page.androidBridge = platform === 'android' ? {} : undefined
  page.Capacitor = {
    PluginHeaders: Object.entries(plugins).map(headerOf),
    isNativePlatform: () => true,
    getPlatform: () => platform,
    isPluginAvailable: (name: string) => name in plugins,
    nativePromise: async (plugin: string, operation: string, options = {}) =>
      plugins[plugin]?.[operation]?.(options),
  }
  build.target = 'android'
  return () => {
    page.Capacitor = before.Capacitor
    page.androidBridge = before.androidBridge
    build.target = before.target
  }
}
