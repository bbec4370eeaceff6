import { uniqueKey } from '../device/keys'

/**
 * Functions that the HarmonyOS shell adds to the page. Those that open a system panel return as soon as it is
 * open; the user's result follows as a window event with the same request id.
 */
export interface HarmonyBridge {
  scanCode?(requestId: string): unknown
  shareText?(title: string, text: string, requestId: string): unknown
  saveBinaryFile?(fileName: string, base64: string, requestId: string): unknown
  openExternal?(address: string): unknown
  navigateBack?(): unknown
  ackBack?(): unknown
  exitApp?(): unknown
  getPlatformInfo?(): unknown
}

type Reply = Record<string, unknown>

const harmonyBridge = () =>
  typeof window === 'undefined'
    ? undefined
    : (window as { KvrHarmonyBridge?: HarmonyBridge }).KvrHarmonyBridge

/** Parses the shell's reply, an object or JSON text. Returns an empty object for anything else. */
export function parseBridgeReply(response: unknown): Reply {
  try {
    const reply: unknown = typeof response === 'string' ? JSON.parse(response) : response
    return reply && typeof reply === 'object' && !Array.isArray(reply) ? (reply as Reply) : {}
  } catch {
    return {}
  }
}

const RESULT_TIMEOUT = 10 * 60_000

/**
 * Waits for the window event with the result of this request. `promise` rejects after the timeout; `cancel`
 * stops waiting and leaves it pending.
 */
export function waitHarmonyResult(eventName: string, requestId: string, timeout = RESULT_TIMEOUT) {
  if (typeof window === 'undefined')
    return { promise: Promise.reject<Reply>(new Error('鸿蒙原生结果通道不可用')), cancel() {} }
  const { promise, resolve, reject } = withResolvers<Reply>()
  const handleEvent = (event: Event) => {
    const result = parseBridgeReply((event as CustomEvent).detail)
    if (String(result.requestId) !== requestId) return
    cancel()
    resolve(result)
  }
  const timer = setTimeout(() => {
    cancel()
    reject(new Error('系统操作结果超时，请重试'))
  }, timeout)
  function cancel() {
    window.removeEventListener(eventName, handleEvent)
    clearTimeout(timer)
  }
  window.addEventListener(eventName, handleEvent)
  return { promise, cancel }
}

function withResolvers<T>() {
  let resolve!: (value: T) => void
  let reject!: (reason: Error) => void
  const promise = new Promise<T>((...both) => ([resolve, reject] = both))
  return { promise, resolve, reject }
}

const PANELS = {
  scan: { opened: 'SCAN_PANEL_OPENED', cancelled: ['1000500002'], failed: '鸿蒙扫码未完成，请手动输入码' },
  share: {
    opened: 'SHARE_PANEL_OPENED',
    cancelled: ['SHARE_DISMISSED', 'dismissed'],
    failed: '系统分享未完成，请稍后重试',
  },
  file: {
    opened: 'FILE_PANEL_OPENED',
    cancelled: ['FILE_SAVE_CANCELLED', 'cancelled'],
    failed: '文件保存失败，请重试',
  },
}

/** Opens a system panel and returns its result, or null when the user cancels. */
async function runPanel(kind: keyof typeof PANELS, open: (requestId: string) => unknown) {
  const { opened, cancelled, failed } = PANELS[kind]
  const requestId = uniqueKey(`harmony-${kind}:`)
  const result = waitHarmonyResult(`kvr-harmony-${kind}-result`, requestId)
  const refusal = (reply: Reply) => new Error(String(reply.message || failed))

  const acknowledged = async () => {
    let reply: Reply
    try {
      reply = parseBridgeReply(await open(requestId))
    } catch (failure) {
      throw refusal({ message: failure instanceof Error ? failure.message : failure })
    }
    if (reply.ok !== true || reply.code !== opened) throw refusal(reply)
    return result.promise
  }
  try {
    // The result event can arrive before the reply that the panel is open.
    const panelResult = await Promise.race([acknowledged(), result.promise])
    if (panelResult.ok === true && panelResult.state === 'completed') return panelResult
    if (cancelled.includes(String(panelResult.code)) || cancelled.includes(String(panelResult.state)))
      return null
    throw refusal(panelResult)
  } finally {
    result.cancel()
  }
}

/**
 * Returns the scanned text, an empty string when cancelled, or null if there is no scanner. Throws if
 * scanning fails.
 */
export async function harmonyScanCode(bridge = harmonyBridge()): Promise<string | null> {
  if (!bridge?.scanCode) return null
  const panelResult = await runPanel('scan', (requestId) => bridge.scanCode?.(requestId))
  return String(panelResult?.value ?? '')
}

/**
 * Returns true when shared, false when cancelled, or null if there is no share panel. Throws if sharing
 * fails.
 */
export async function harmonyShareText(title: string, text: string, bridge = harmonyBridge()) {
  if (!bridge?.shareText) return null
  return Boolean(
    await runPanel('share', (requestId) => bridge.shareText?.(title || 'Kelvra', text, requestId)),
  )
}

/**
 * Returns true when saved, false when cancelled, or null if there is no save panel. Throws if saving fails.
 */
export async function harmonySaveBinaryFile(fileName: string, base64: string, bridge = harmonyBridge()) {
  if (!bridge?.saveBinaryFile) return null
  return Boolean(await runPanel('file', (requestId) => bridge.saveBinaryFile?.(fileName, base64, requestId)))
}

/**
 * Opens an address outside the application. Returns whether the shell accepted it, or null if it can't do
 * that.
 */
export async function harmonyOpenExternal(address: string, bridge = harmonyBridge()) {
  if (!bridge?.openExternal) return null
  try {
    const reply = parseBridgeReply(await bridge.openExternal(String(address)))
    return reply.ok === true && reply.code === 'EXTERNAL_OPEN_REQUESTED'
  } catch {
    return false
  }
}

/** Device information from the HarmonyOS shell, for error reports. Undefined elsewhere. */
export function harmonyPlatformInfo(bridge = harmonyBridge()): Reply | undefined {
  try {
    const info = parseBridgeReply(bridge?.getPlatformInfo?.())
    return info.target === 'harmony' ? info : undefined
  } catch {
    return undefined
  }
}

/**
 * Asks the shell to go back one page. Returns whether it accepted that (`handled`) and went back
 * (`navigated`), or null if it can't do that.
 */
export async function harmonyNavigateBack(bridge = harmonyBridge()) {
  if (!bridge?.navigateBack) return null
  try {
    const reply = parseBridgeReply(await bridge.navigateBack())
    return { handled: reply.ok === true, navigated: reply.ok === true && reply.navigated === true }
  } catch {
    return { handled: false, navigated: false }
  }
}

/** Tells the shell that the page has handled the back key. Returns whether the shell confirmed that. */
export async function harmonyAckBack(bridge = harmonyBridge()): Promise<boolean> {
  try {
    return parseBridgeReply(await bridge?.ackBack?.()).ok === true
  } catch {
    return false
  }
}

/** Closes the application. Returns false if that fails, or null if the shell can't do it. */
export async function harmonyExitApp(bridge = harmonyBridge()): Promise<boolean | null> {
  if (!bridge?.exitApp) return null
  try {
    await bridge.exitApp()
    return true
  } catch {
    return false
  }
}

export interface BackOptions {
  bridge?: HarmonyBridge
  /** Closes the topmost overlay. Returns false if there is none. */
  closeOverlay?(): boolean
}

const isTextEntry = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  (element.isContentEditable || ['INPUT', 'TEXTAREA', 'SELECT'].includes(element.tagName))

/**
 * Handles the system's back key: hides the keyboard, else closes an overlay, else goes back, else exits the
 * application. Returns which of these it did, or "no-bridge" outside HarmonyOS.
 */
export async function handleHarmonyBack({ bridge = harmonyBridge(), closeOverlay }: BackOptions = {}) {
  if (!bridge) return 'no-bridge'
  if (isTextEntry(document.activeElement)) {
    document.activeElement.blur()
    await harmonyAckBack(bridge)
    return 'keyboard'
  }
  if (closeOverlay?.()) {
    await harmonyAckBack(bridge)
    return 'overlay'
  }
  if ((await harmonyNavigateBack(bridge))?.navigated) return 'navigated'
  await harmonyExitApp(bridge)
  return 'exited'
}
