import { typing } from '@/core/typing'
import { build } from '@/platform/page/build'
import {
  callNativePlugin,
  getNativePlatform,
  hasNativeOperation,
  isNativeApp,
  loadAppPlugin,
} from '@/platform/hosts/native'
import { localStore } from '@/platform/device/storage'
import { ask } from '@/ui/forms/ask'
import { hasOpenLayer } from '@/ui/overlays/layers'
import { toast } from '@/ui/overlays/toast'

type Platform = 'android' | 'ios'

const VERSION_FILES: Record<Platform, string> = {
  android: '/app-version.json',
  ios: '/app-version-ios.json',
}
const SKIPPED_VERSION_KEY = 'tlx_skip_update_version'

interface NewestVersion {
  latest: { versionCode: number; url: string; notes?: string }
  minVersionCode: number
}

function parseUrl(address: unknown): URL | undefined {
  try {
    return new URL(String(address))
  } catch {
    return undefined
  }
}

/** Returns the address if a new version may be downloaded from there, else an empty string. */
export function allowedDownloadUrl(platform: string, address: unknown): string {
  const url = parseUrl(address)
  if (url?.protocol !== 'https:' || url.username || url.password) return ''
  const isPackage = (ending: string) => url.pathname.toLowerCase().endsWith(ending)
  const allowed =
    platform === 'android'
      ? build.updateHosts.android.includes(url.hostname) && isPackage('.apk')
      : platform === 'ios' &&
        build.updateHosts.ios.includes(url.hostname) &&
        !isPackage('.apk') &&
        !isPackage('.ipa')
  return allowed ? url.href : ''
}

interface VersionEntry {
  latest?: { versionCode?: unknown; url?: unknown; notes?: unknown }
  minVersionCode?: unknown
}

/** Reads the newest version from the version file. Returns null if it names none that can be installed. */
export function parseVersionFile(file: unknown, platform: string): NewestVersion | null {
  const { latest, minVersionCode } =
    (file as Record<string, VersionEntry | undefined> | null)?.[platform] ?? {}
  const versionCode = Number(latest?.versionCode)
  const url = allowedDownloadUrl(platform, latest?.url)
  if (!Number.isSafeInteger(versionCode) || versionCode <= 0 || !url) return null
  const notes = typeof latest?.notes === 'string' ? latest.notes : undefined
  return { latest: { versionCode, url, notes }, minVersionCode: Number(minVersionCode) || 0 }
}

/** Why there is no update to offer. The message is shown after a manual check. */
class NoOffer extends Error {
  constructor(
    text: string,
    readonly log = '',
  ) {
    super(text)
  }
}

async function readOwnVersion() {
  try {
    const { App } = await loadAppPlugin()
    const { version, build: number } = await App.getInfo()
    return { versionName: version, versionCode: Number(number) || 0 }
  } catch {
    throw new NoOffer('读取版本失败，请重启应用后重试', '读取版本失败，跳过检查')
  }
}

/**
 * Loads the version file through the shell, because its site doesn't allow requests from this page's origin.
 */
async function requestThroughShell(url: string): Promise<unknown> {
  if (!hasNativeOperation('CapacitorHttp', 'request')) return undefined
  try {
    const response = await callNativePlugin<{ status: number; data: unknown }>('CapacitorHttp', 'request', {
      url,
      method: 'GET',
    })
    if (response.status !== 200) return undefined
    return typeof response.data === 'string' ? JSON.parse(response.data) : response.data
  } catch {
    return undefined
  }
}

async function fetchVersionFile(platform: Platform): Promise<unknown> {
  if (!build.updateSite) throw new NoOffer('检查失败，请稍后重试')
  const url = `${build.updateSite}${VERSION_FILES[platform]}?t=${Date.now()}`
  const file = await requestThroughShell(url)
  if (file) return file
  try {
    const response = await fetch(url, { cache: 'no-store' })
    if (!response.ok) throw new NoOffer('检查失败，请稍后重试')
    return await response.json()
  } catch (failure) {
    if (failure instanceof NoOffer) throw failure
    throw new NoOffer('检查失败，请检查网络后重试', '版本配置拉取失败')
  }
}

async function findNewerVersion() {
  if (!isNativeApp()) throw new NoOffer('网页版无需更新，刷新页面即为最新')
  if (build.channel === 'store') throw new NoOffer('请通过应用商店更新')
  const current = await readOwnVersion()
  if (!current.versionCode) throw new NoOffer('当前版本信息不完整，无法检查更新')
  const platform = getNativePlatform()
  if (platform !== 'android' && platform !== 'ios') throw new NoOffer('当前平台不支持检查更新')
  const newest = parseVersionFile(await fetchVersionFile(platform), platform)
  if (!newest) throw new NoOffer('版本信息异常，请稍后重试')
  if (newest.latest.versionCode <= current.versionCode) throw new NoOffer('已是最新版本')
  return { current, ...newest }
}

/** Opens the download outside the application, or else in this page. */
function openDownload(url: string) {
  try {
    if (window.open(url, '_system')) return
  } catch {
    // Opened in this page instead.
  }
  window.location.assign(url)
}

const PAUSE_MS = 500
/** Resolves when no sheet is open and the user isn't typing, because the dialog would take the focus. */
async function untilIdle() {
  while (hasOpenLayer() || typing.isUnderWay()) await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
}

/**
 * Offers a newer version of the native application. Returns null if there is none or the user has skipped it.
 * A manual check offers it again, or shows why there is none. `silent` turns off the log, not the dialog.
 */
export async function checkAppUpdate({ silent = true, manual = false } = {}) {
  let found: Awaited<ReturnType<typeof findNewerVersion>>
  try {
    found = await findNewerVersion()
  } catch (failure) {
    if (!(failure instanceof NoOffer)) throw failure
    if (manual) toast.info(failure.message)
    if (!silent && failure.log) console.warn('[app-update]', failure.log)
    return null
  }
  const { current, latest, minVersionCode } = found
  const forced = current.versionCode < minVersionCode
  if (!forced && !manual && Number(localStore.get(SKIPPED_VERSION_KEY)) >= latest.versionCode) return null

  if (!manual) await untilIdle()
  const answer = await ask({
    title: forced ? '需要更新后才能继续使用' : '发现新版本',
    message: latest.notes || '修复已知问题，提升使用体验。',
    confirm: '立即更新',
    cancel: forced ? '' : '稍后再说',
    dismissible: !forced,
  })
  if (answer === 'confirm') openDownload(latest.url)
  else if (!forced) localStore.set(SKIPPED_VERSION_KEY, String(latest.versionCode))
  return { current, latest: { versionCode: latest.versionCode } }
}

export const checkAppUpdateManually = () => checkAppUpdate({ silent: false, manual: true })

/** Checks for a newer version once, a moment after the start. */
export const scheduleStartupUpdateCheck = (delay = 2500) =>
  setTimeout(() => void checkAppUpdate().catch(() => undefined), delay)
