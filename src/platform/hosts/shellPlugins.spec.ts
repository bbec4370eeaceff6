import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { saveBlobFile, saveTextFile, saveUrlFile } from '../device/files'
import { takePhoto } from '../device/photos'
import { scanWithNativeScanner } from '../device/scanner'
import { installNativeShell, type StandInPlugins } from './standInShell'
import { vibrate } from './useNative'
import { wechatNativeLogin, wechatNativeShare } from '../wechat/wechatLogin'

/**
 * Does nothing at first, so the cleanup also works for tests that install no shell.
 */
let removeShell = () => {}
function shell(plugins: StandInPlugins, platform?: 'ios') {
  // An installed shell remembers what was on the window before it. Without this call, removing a
  // second shell would bring the first one back.
  removeShell()
  removeShell = installNativeShell(plugins, platform)
}
afterEach(() => {
  removeShell()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('saving a file', () => {
  // Replaces the click on a link, so a test can count downloads without the page acting on them.
  const clicked = () => vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => undefined)

  it('passes name, type and content to the Android shell', async () => {
    const save = vi.fn()
    shell({ KvrFileSave: { save } })
    expect(await saveTextFile('工资', '工资.csv', 'text/csv')).toBe(true)
    // The content is the base64 form of the text's UTF-8 bytes: two characters of three bytes each
    // make six bytes, hence eight base64 characters, with no byte order mark added.
    expect(save).toHaveBeenCalledWith({ fileName: '工资.csv', base64: '5bel6LWE', mimeType: 'text/csv' })
  })

  it('throws the shell’s error message', async () => {
    shell({ KvrFileSave: { save: () => Promise.reject(new Error('存储空间不足')) } })
    await expect(saveBlobFile(new Blob(['a']), 'a.txt')).rejects.toThrow('存储空间不足')
  })

  it('downloads in a browser, up to 18 MiB', async () => {
    const click = clicked()
    // The limit is inclusive: 18 × 1024 × 1024 = 18,874,368 bytes are saved, and the one byte
    // added below is too many.
    const largest = new Blob([new Uint8Array(18 * 1024 * 1024)])
    expect(await saveBlobFile(largest, 'large.bin')).toBe(true)
    expect(click).toHaveBeenCalledOnce()
    await expect(saveBlobFile(new Blob([largest, 'x']), 'larger.bin')).rejects.toThrow('文件过大')
    await expect(saveBlobFile(null, 'none')).rejects.toThrow('没有可保存的内容')
  })

  it('throws when the download fails, and saves no error page', async () => {
    const click = clicked()
    // `fetch` doesn't reject on a 404, so the status has to be checked, or the body "not found"
    // would be saved as the poster.
    vi.stubGlobal('fetch', async () => new Response('not found', { status: 404 }))
    await expect(saveUrlFile('/poster.png', 'poster.png')).rejects.toThrow('读取导出文件失败')
    expect(click).not.toHaveBeenCalled()
  })
})

describe('the app store found for the installer', () => {
  // The installer module keeps its first detection for as long as it is loaded, so each case needs
  // a fresh copy.
  beforeEach(() => vi.resetModules())

  // The installer package is looked up first. In the second case it is no known store, so the
  // originating package decides.
  it.each([
    [{ installerPackage: 'com.heytap.market' }, 'oppo'],
    [{ installerPackage: 'com.android.shell', originatingPackage: 'com.bbk.appstore' }, 'vivo'],
    [{}, null],
  ])('%o', async (packages, store) => {
    // Imported after the reset, so that it sets the build target on the same `build` object that
    // the fresh installer reads. The copy imported at the top would change the old one.
    const { installNativeShell: install } = await import('./standInShell')
    removeShell = install({ StoreEnv: { getStoreEnv: () => packages } })
    const { currentInstallState, detectInstallStore } = await import('./installer')
    expect(currentInstallState().isStore).toBe(false)
    await detectInstallStore()
    expect(currentInstallState()).toMatchObject({
      store,
      isStore: store !== null,
      isSideload: store === null,
    })
  })
})

describe('the Android scanner', () => {
  // A cancelled scan gives an empty string even if the response still carries a text.
  it.each([
    [{ ScanResult: 'KVR-7' }, 'KVR-7'],
    [{ cancelled: true, ScanResult: 'old' }, ''],
    [{}, ''],
  ])('%o reads as "%s"', async (response, text) => {
    shell({ KvrBarcodeScanner: { scan: () => response } })
    expect(await scanWithNativeScanner()).toBe(text)
  })

  // Null means that there is no such scanner, unlike the empty string of a cancelled scan. On iOS
  // that holds even when the plugin is present.
  it('returns null on other platforms', async () => {
    expect(await scanWithNativeScanner()).toBeNull()
    shell({ KvrBarcodeScanner: { scan: () => ({ ScanResult: 'x' }) } }, 'ios')
    expect(await scanWithNativeScanner()).toBeNull()
  })
})

it('takes a photo with the shell’s camera plugin', async () => {
  const getPhoto = vi.fn(() => ({ base64String: 'iVBO', format: 'png' }))
  shell({ Camera: { getPhoto } })
  const decode = async () => undefined
  // A regular function, because an arrow function can't be called with `new`. The object it
  // returns takes the place of the image, so the size 4 × 3 comes from here and not from the
  // picture data.
  vi.stubGlobal('Image', function () {
    return { decode, naturalWidth: 4, naturalHeight: 3 }
  })
  const photo = { base64: 'data:image/png;base64,iVBO', format: 'png', width: 4, height: 3 }
  expect(await takePhoto()).toEqual(photo)
  expect(getPhoto).toHaveBeenCalledWith(expect.objectContaining({ source: 'CAMERA', allowEditing: false }))
})

it('vibrates with the shell’s haptics, and with the browser’s vibration when they fail', async () => {
  const impact = vi.fn()
  shell({ Haptics: { impact } })
  vi.stubGlobal('navigator', { vibrate: vi.fn() })
  await vibrate(8)
  expect(impact).toHaveBeenCalledWith({ style: 'LIGHT' })
  expect(navigator.vibrate).not.toHaveBeenCalled()
  // The same mock stays installed in the shell, so only its outcome changes: the rejection is
  // caught and the pulse of 8 ms goes to the browser.
  impact.mockRejectedValue(new Error('no motor'))
  await vibrate(8)
  expect(navigator.vibrate).toHaveBeenCalledWith(8)
})

describe('scanning without a scanner', () => {
  const camera = { getUserMedia: vi.fn() }
  // The shared cleanup above doesn't cover environment variables.
  afterEach(() => void vi.unstubAllEnvs())

  it.each([
    ['in a HarmonyOS shell without its bridge', 'harmony', true, camera, '鸿蒙原生扫码桥未就绪'],
    ['on a plain http page', 'web', false, camera, '当前网址不是安全连接'],
    ['in a browser without cameras', 'web', true, undefined, '这个浏览器不让开摄像头'],
  ])('throws a message for the user %s', async (_, target, isSecureContext, mediaDevices, text) => {
    vi.stubEnv('VITE_BUILD_TARGET', target)
    vi.stubGlobal('isSecureContext', isSecureContext)
    vi.stubGlobal('navigator', { mediaDevices })
    // The stubs are set before the reset and the import, so code that reads them while loading
    // sees this case's values.
    vi.resetModules()
    const { scanBarcode } = await import('../device/scanner')
    await expect(scanBarcode()).rejects.toThrow(text)
    // The refusal has to come before the camera is requested.
    expect(camera.getUserMedia).not.toHaveBeenCalled()
  })
})

describe('WeChat in the native shell', () => {
  const fail = (reason: unknown) => () => Promise.reject(reason)

  // Covers the forms in which a plugin may fail. Known codes are recognised as text, as `code` or
  // as a message with spaces around it. An unknown message is kept under the general code
  // `WECHAT_AUTH_FAILED`, and only the cancellation is silent.
  it.each([
    ['plain text', 'WECHAT_CANCELED', { code: 'WECHAT_CANCELED', silent: true }],
    [
      'a code',
      { code: 'WECHAT_NOT_INSTALLED' },
      { message: '未安装微信，请用手机号或账号登录', silent: false },
    ],
    ['a code as message', new Error(' WECHAT_SEND_FAILED '), { message: '拉起微信失败，请重试' }],
    ['a message', new Error('签名不符'), { code: 'WECHAT_AUTH_FAILED', message: '签名不符' }],
    ['nothing', undefined, { code: 'WECHAT_AUTH_FAILED', message: '微信登录失败' }],
  ])('turns a failed sign-in with %s into an error for the user', async (_, reason, expected) => {
    shell({ WechatLogin: { login: fail(reason) } })
    await expect(wechatNativeLogin()).rejects.toMatchObject(expected)
  })

  // The code is trimmed before it is tested, so a single space counts as empty.
  it('returns the authorisation code and refuses an empty one', async () => {
    shell({ WechatLogin: { login: () => ({ code: ' 0a1 ' }) } })
    expect(await wechatNativeLogin()).toBe('0a1')
    shell({ WechatLogin: { login: () => ({ code: ' ' }) } })
    await expect(wechatNativeLogin()).rejects.toMatchObject({ code: 'WECHAT_EMPTY_CODE' })
  })

  it('shares trimmed texts and never shows the plugin’s own error message', async () => {
    const card = { title: ' 今日工资 ', url: 'https://kelvra.example/share ' }
    // No shell is installed yet, so sharing is refused.
    await expect(wechatNativeShare(card)).rejects.toThrow('当前版本暂未接入微信分享')
    const share = vi.fn()
    shell({ WechatLogin: { share } })
    await wechatNativeShare(card)
    // The card has no description, which reaches the plugin as an empty string.
    expect(share).toHaveBeenCalledWith({ title: '今日工资', desc: '', url: 'https://kelvra.example/share' })
    await expect(wechatNativeShare({ title: 'a', url: ' ' })).rejects.toThrow('分享内容不完整，请稍后重试')
    // Unlike a failed sign-in, which passes an unknown message on, failed sharing replaces it with
    // a fixed text.
    share.mockRejectedValue(new Error('internal: 0x8'))
    await expect(wechatNativeShare(card)).rejects.toThrow('微信分享失败，请重试')
  })
})
