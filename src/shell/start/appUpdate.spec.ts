import { beforeEach, describe, expect, it, vi } from 'vitest'
import { build } from '@/platform/page/build'
import { localStore } from '@/platform/device/storage'
import { installNativeShell } from '@/platform/hosts/standInShell'
import { ask, type Answer } from '@/ui/forms/ask'
import { layers } from '@/ui/overlays/layers'
import { toast } from '@/ui/overlays/toast'
import { allowedDownloadUrl, checkAppUpdate, checkAppUpdateManually, parseVersionFile } from './appUpdate'

vi.mock('@/ui/forms/ask', () => ({ ask: vi.fn() }))
vi.mock('@/ui/overlays/toast', () => ({ toast: { info: vi.fn() } }))

const APK = 'https://www.kelvra.example/app/kelvra-13.APK'
build.updateSite = 'https://www.kelvra.example'
build.updateHosts = { android: ['www.kelvra.example'], ios: ['apps.example'] }

let file: unknown
let ownBuild = '12'
installNativeShell({
  App: { getInfo: () => ({ version: '1.0', build: ownBuild }) },
  CapacitorHttp: { request: () => ({ status: 200, data: file }) },
})

const newest = (versionCode: unknown, minVersionCode = 0, url = APK) => ({
  android: { latest: { versionCode, url, notes: '<b>更快</b>' }, minVersionCode },
})

beforeEach(() => {
  vi.clearAllMocks()
  localStorage.clear()
  ownBuild = '12'
  vi.mocked(ask).mockResolvedValue('cancel')
})

describe('a new version', () => {
  it('that was postponed is only offered again by a manual check, or when a newer one appears', async () => {
    file = newest('13')
    expect(await checkAppUpdate()).toMatchObject({
      current: { versionCode: 12 },
      latest: { versionCode: 13 },
    })
    expect(ask).toHaveBeenCalledWith(expect.objectContaining({ title: '发现新版本', message: '<b>更快</b>' }))
    expect(await checkAppUpdate()).toBeNull()
    expect(await checkAppUpdateManually()).not.toBeNull()
    file = newest(14)
    expect(await checkAppUpdate()).not.toBeNull()
  })

  it('is offered only after an open sheet is closed', async () => {
    vi.useFakeTimers()
    layers.push({ dismiss: () => undefined, takeFocus: () => undefined, losesTyping: () => false })
    file = newest(13)
    const checked = checkAppUpdate()
    await vi.advanceTimersByTimeAsync(60_000)
    expect(ask).not.toHaveBeenCalled()
    layers.pop()
    await vi.advanceTimersByTimeAsync(1000)
    vi.useRealTimers()
    expect(await checked).not.toBeNull()
    expect(ask).toHaveBeenCalledOnce()
  })

  it('that is required can’t be declined, even if it was postponed', async () => {
    localStore.set('tlx_skip_update_version', '14')
    file = newest(14, 13)
    await checkAppUpdate()
    expect(ask).toHaveBeenCalledWith(
      expect.objectContaining({ title: '需要更新后才能继续使用', cancel: '', dismissible: false }),
    )
  })

  it.each<[Answer, string[]]>([
    ['confirm', [APK]],
    ['dismissed', []],
  ])('is downloaded after the response "%s" from %o', async (response, addresses) => {
    const opened: string[] = []
    vi.stubGlobal('open', (address: string) => opened.push(address))
    vi.mocked(ask).mockResolvedValue(response)
    file = newest(13)
    await checkAppUpdate()
    expect(opened).toEqual(addresses)
    expect(localStore.get('tlx_skip_update_version')).toBe(response === 'confirm' ? null : '13')
  })
})

it.each([
  ['已是最新版本', newest(12), '12'],
  ['版本信息异常，请稍后重试', newest(13, 0, 'https://elsewhere.example/a.apk'), '12'],
  ['版本信息异常，请稍后重试', newest(13.5), '12'],
  ['当前版本信息不完整，无法检查更新', newest(13), ''],
  ['检查失败，请检查网络后重试', undefined, '12'],
])('shows "%s" after a manual check, and nothing after an automatic one', async (text, response, own) => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  file = response
  ownBuild = own
  expect(await checkAppUpdate()).toBeNull()
  expect(toast.info).not.toHaveBeenCalled()
  expect(await checkAppUpdateManually()).toBeNull()
  expect(toast.info).toHaveBeenCalledExactlyOnceWith(text)
  expect(ask).not.toHaveBeenCalled()
})

it.each([
  ['android', APK, true],
  ['android', APK.replace('https', 'http'), false],
  ['android', 'https://user:secret@www.kelvra.example/a.apk', false],
  ['android', 'https://www.kelvra.example/a.zip', false],
  ['ios', 'https://apps.example/app/id1', true],
  ['ios', 'https://apps.example/a.ipa', false],
  ['harmony', APK, false],
  ['android', 'not an address', false],
])('allows %s to download %s: %s', (platform, address, allowed) => {
  expect(allowedDownloadUrl(platform, address) !== '').toBe(allowed)
})

it('returns null for a version file of another shape', () => {
  for (const odd of [null, 'text', [], {}, { android: null }])
    expect(parseVersionFile(odd, 'android')).toBeNull()
})
