import { installNativeShell as install } from '../../../service/native/shell'
import { build } from '../page/build'

type Operation = (options: object) => unknown

/** What the native shell offers, by plugin and operation; a test answers, throws or never ends. */
export type StandInPlugins = Record<string, Record<string, Operation>>

/**
 * A native shell for tests, seen by the page as the real one is. Loaded plugin modules keep the shell they were loaded
 * with, so a test that uses them resets its modules first. Returns what takes the shell away.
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
