import { build, isHarmonyBuild } from '../page/build'
import { harmonyScanCode } from '../hosts/harmony'
import { callNativePlugin, getNativePlatform, hasNativeOperation, isNativePlatform } from '../hosts/native'

const SCAN_PROMPT = '把产品码或派工单码对准框内'

interface ScanResult {
  ScanResult?: string
  cancelled?: boolean
}

/**
 * Scans with the Android shell's scanner. Returns an empty string when cancelled, null if there is no
 * scanner.
 */
export async function scanWithNativeScanner({ prompt = SCAN_PROMPT } = {}): Promise<string | null> {
  const hasScanner =
    isNativePlatform() && getNativePlatform() === 'android' && hasNativeOperation('KvrBarcodeScanner', 'scan')
  if (!hasScanner) return null
  const response = await callNativePlugin<ScanResult | undefined>('KvrBarcodeScanner', 'scan', { prompt })
  return response?.cancelled ? '' : String(response?.ScanResult ?? '')
}

/**
 * Scans a code with the host's scanner, else the camera. Returns an empty string if none was read, and throws
 * an error with a message for the user if neither is available.
 */
export async function scanBarcode(): Promise<string> {
  if (typeof window === 'undefined') throw new Error('当前环境不支持扫码，请手动输入')
  if (isHarmonyBuild) {
    const text = await harmonyScanCode()
    if (text === null) throw new Error('鸿蒙原生扫码桥未就绪，请重新打开应用或手动输入码')
    return text
  }
  if (build.androidScanner) {
    try {
      const text = await scanWithNativeScanner()
      if (text !== null) return text
    } catch (failure) {
      console.warn('[scan] native scanner failed', failure)
    }
  }
  if (!window.isSecureContext)
    throw new Error('当前网址不是安全连接，手机浏览器不让开摄像头。请用 https 打开，或手动输入码')
  if (!navigator.mediaDevices?.getUserMedia) throw new Error('这个浏览器不让开摄像头，请手动输入码')
  const { scanWithCamera } = await import('./cameraScanner')
  return scanWithCamera(SCAN_PROMPT)
}
