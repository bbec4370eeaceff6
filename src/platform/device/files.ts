import { harmonySaveBinaryFile } from '../hosts/harmony'
import { isInMpWebView } from '../wechat/miniProgram'
import { callNativePlugin, getNativePlatform, hasNativeOperation, isNativeApp } from '../hosts/native'

/** Larger files don't fit through the shells' bridges. */
const LARGEST_FILE = 18 * 1024 * 1024
const UNREADABLE = '读取导出文件失败'

/** An error while reading or saving a file, with a message for the user. */
export class SaveError extends Error {}

/**
 * Whether the page runs in WeChat on a phone, which silently ignores downloads. On a computer WeChat accepts
 * them.
 */
export const isInWechat = () =>
  /MicroMessenger/i.test(navigator.userAgent) && !/WindowsWechat|MacWechat/i.test(navigator.userAgent)

function refuseInWechat({ type }: Blob) {
  if (type.startsWith('image/')) throw new SaveError('微信里请长按图片保存')
  if (isInMpWebView()) throw new SaveError('小程序里不能保存文件，请在 APP 或电脑上打开')
  throw new SaveError('微信里不能保存文件，请点右上角「…」，选「在浏览器打开」后再试')
}

/**
 * Returns the content as a data URL: its type, then its bytes as base64. Throws a `SaveError` with the
 * message `failure` if it can't be read.
 */
export function readAsDataUrl(content: Blob, failure = UNREADABLE): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new SaveError(failure))
    reader.readAsDataURL(content)
  })
}

/**
 * Saves a file of up to 18 MB, in browsers and native shells. Returns false when the user cancels in
 * HarmonyOS. Throws if it can't be saved; only the message of a `SaveError` is meant for the user.
 */
export async function saveBlobFile(content: Blob | null | undefined, fileName: string): Promise<boolean> {
  if (!content) throw new SaveError('没有可保存的内容')
  if (content.size > LARGEST_FILE) throw new SaveError('文件过大，请缩小导出范围后重试')
  const base64 = (await readAsDataUrl(content)).split(',', 2)[1] ?? ''

  const saved = await harmonySaveBinaryFile(fileName, base64)
  if (saved !== null) return saved

  if (isNativeApp() && getNativePlatform() === 'android' && hasNativeOperation('KvrFileSave', 'save')) {
    const mimeType = content.type || 'application/octet-stream'
    await callNativePlugin('KvrFileSave', 'save', { fileName, base64, mimeType })
    return true
  }
  if (isInWechat()) refuseInWechat(content)
  download(content, fileName)
  return true
}

function download(content: Blob, fileName: string) {
  const address = URL.createObjectURL(content)
  const link = document.createElement('a')
  link.href = address
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

/** Saves text like `saveBlobFile`. Null and undefined give an empty file. */
export const saveTextFile = (text: unknown, fileName: string, type = 'text/plain;charset=utf-8') =>
  saveBlobFile(new Blob([String(text ?? '')], { type }), fileName)

/**
 * Downloads a URL (also a data URL, such as a drawn image) and saves it like `saveBlobFile`. Throws an
 * `Error`, not a `SaveError`, if the download fails.
 */
export async function saveUrlFile(address: string, fileName: string): Promise<boolean> {
  const response = await fetch(address).catch(() => undefined)
  if (!response?.ok) throw new Error(UNREADABLE)
  return saveBlobFile(await response.blob(), fileName)
}
