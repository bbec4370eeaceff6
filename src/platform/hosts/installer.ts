import { callNativePlugin, getNativePlatform, hasNativeOperation, isNativeApp } from './native'

interface InstallState {
  /** The app store that installed the application, or null. */
  store: string | null
  installerPackage: string
  originatingPackage: string
  isStore: boolean
  /** True if no known store was found, also in a browser. */
  isSideload: boolean
}

const STORES: Record<string, string> = {
  'com.huawei.appmarket': 'huawei',
  'com.xiaomi.market': 'xiaomi',
  'com.oppo.market': 'oppo',
  'com.heytap.market': 'oppo',
  'com.bbk.appstore': 'vivo',
  'com.tencent.android.qqdownloader': 'yingyongbao',
}

const stateOf = (installerPackage = '', originatingPackage = ''): InstallState => {
  const store = STORES[installerPackage] ?? STORES[originatingPackage] ?? null
  return { store, installerPackage, originatingPackage, isStore: store !== null, isSideload: store === null }
}

let detected: InstallState | undefined

/** The result of `detectInstallStore`, or no store before it has run. */
export const currentInstallState = () => detected ?? stateOf()

/**
 * Asks the Android shell once which store installed the application. Returns no store elsewhere or after a
 * failure.
 */
export async function detectInstallStore(): Promise<InstallState> {
  if (detected) return detected
  let packages: { installerPackage?: string; originatingPackage?: string } | undefined
  if (isNativeApp() && getNativePlatform() === 'android' && hasNativeOperation('StoreEnv', 'getStoreEnv'))
    packages = await callNativePlugin<typeof packages>('StoreEnv', 'getStoreEnv').catch(() => undefined)
  detected ??= stateOf(packages?.installerPackage ?? '', packages?.originatingPackage ?? '')
  return detected
}
