import { installNativeShell as install } from '../../../service/native/shell'
import { build } from '../page/build'

type Operation = (options: object) => unknown

/** The test's functions by plugin and operation. They may return, throw or never resolve. */
export type StandInPlugins = Record<string, Record<string, Operation>>

/**
 * Installs a native shell for tests, and returns a function that removes it. Imported plugin modules keep the
 * shell they started with, so a test that uses them must reset its modules first.
 */
export function installNativeShell(plugins: StandInPlugins = {}, platform: 'android' | 'ios' = 'android') {
  const { Capacitor, androidBridge } = window as { Capacitor?: object; androidBridge?: object }
  const { target } = build
  const operations = Object.entries(plugins).map(([name, known]) => [name, Object.keys(known)])
  const call = async (plugin: string, operation: string, options = {}) =>
    plugins[plugin]?.[operation]?.(options)
  install(window, Object.fromEntries(operations), call, platform)
  build.target = 'android'
  return () => {
    Object.assign(window, { Capacitor, androidBridge })
    build.target = target
  }
}
