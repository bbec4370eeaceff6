import { build } from '@/platform/page/build'
import { type HarmonyBridge, harmonyPlatformInfo } from '@/platform/hosts/harmony'

export type Fields = Record<string, unknown>
type BuildFacts = Partial<Pick<typeof build, 'target' | 'mode' | 'id' | 'sourceDigest'>>

/** The parts of `window` that a report reads. */
export interface Runtime {
  location?: { hash?: string; pathname?: string }
  navigator?: { userAgent?: string }
  KvrHarmonyBridge?: HarmonyBridge
}

export interface ErrorReport {
  error: { name: string; message: string }
  component: string
  extra: Fields & { diagnostic: Fields }
}

const SECRET_NAME =
  '(?:(?:access|refresh|id|auth)[_-]?token|token|authorization|api[_-]?key|secret|password|passwd|pwd|' +
  'auth[_-]?code|code|phone|mobile|email|open[_-]?id|union[_-]?id|real[_-]?name|id[_-]?card|signature|sign)'

/** Patterns that mask secrets, applied in this order. The field's name and separator are kept. */
const CREDENTIALS: Array<[RegExp, string]> = [
  [/((?:proxy-)?authorization["']?\s*[:=]\s*)(?:basic|digest|bearer)\b[^\r\n&;]*/gi, '$1***'],
  [new RegExp(`([?#&;]\\s*${SECRET_NAME}=)[^&#;\\s]*`, 'gi'), '$1***'],
  [new RegExp(`(${SECRET_NAME}["']?\\s*[:=]\\s*)"(?:\\\\.|[^"\\\\])*"`, 'gi'), '$1"***"'],
  [new RegExp(`(${SECRET_NAME}["']?\\s*[:=]\\s*)'(?:\\\\.|[^'\\\\])*'`, 'gi'), "$1'***'"],
  [new RegExp(`(${SECRET_NAME}["']?\\s*[:=]\\s*["']?)[^"',}&;\\s]+`, 'gi'), '$1***'],
]

/** Patterns that mask phone numbers, IDs and email addresses. Older iPhones can't parse lookbehind. */
const PERSONAL: Array<[RegExp, string]> = [
  [/(^|\D)(1[3-9]\d)\d{4}(\d{4})(?!\d)/g, '$1$2****$3'],
  [/(^|[^\dXx])(\d{6})\d{8}(\d{3}[\dXx])(?![\dXx])/g, '$1$2********$3'],
  [/([\w.%+-])[\w.%+-]*(@[a-z\d.-]+\.[a-z]{2,})/gi, '$1***$2'],
]

const mask = (text: string, rules: Array<[RegExp, string]>) =>
  rules.reduce((masked, [pattern, instead]) => masked.replace(pattern, instead), text)

/** Masks values that the text names as secret or personal, such as "token=…" or "phone=…". */
export const redactSensitive = (text: unknown) => mask(String(text ?? ''), CREDENTIALS)

/** Masks secrets and shortens the text to `limit` characters. */
export const redactText = (text: unknown, limit = 120) =>
  redactSensitive(text)
    .replace(/Bearer [\w.~+/=-]+/g, 'Bearer ***')
    .slice(0, limit)

/** Masks secrets and personal data, and shortens the text to `limit` characters. */
export const maskPersonalData = (text: unknown, limit = 500) =>
  mask(redactText(text, limit * 2), PERSONAL).slice(0, limit)

/** The request id in a form that is safe to report; empty if it could be a token or a phone number. */
export function sanitizeRequestId(value: unknown): string {
  const id = String(value ?? '')
    .replace(/[^\w.:-]/g, '')
    .slice(0, 128)
  const isSignedToken = id.length > 40 && id.split('.').length === 3
  return isSignedToken || /token|secret|bearer|password|^\d{11,}$/i.test(id) ? '' : id
}

const beforeQuery = (address: string) => address.split(/[?#]/, 1)[0] ?? ''

/** The path of the current page, without its query; "/" if it is unknown. */
export function pageOfLocation(location?: Runtime['location']): string {
  const hash = redactText(location?.hash, 300)
  const page = hash.startsWith('#/') ? hash.slice(1) : redactText(location?.pathname, 300)
  return redactText(page.split('?', 1)[0], 200) || '/'
}

/** The version of a Harmony device's browser; empty in others. */
export const arkWebVersionOf = (userAgent: unknown) =>
  redactText(/Ark(?:Web|UI)\/([\w.-]+)/.exec(String(userAgent ?? ''))?.[1], 60)

/** Model, system version and bridge version of a Harmony device; no fields on other devices. */
export function harmonyDeviceInfo(runtime: Runtime): Fields {
  const info = harmonyPlatformInfo(runtime.KvrHarmonyBridge)
  if (!info) return {}
  return {
    deviceModel: redactText(info.deviceModel, 80),
    osFullName: redactText(info.osFullName, 80),
    displayVersion: redactText(info.displayVersion, 80),
    sdkApiVersion: Number(info.sdkApiVersion) || 0,
    bridgeVersion: Number(info.bridgeVersion) || 0,
  }
}

/** The build, the page, and the model and versions of a Harmony device, with secrets masked. */
export function buildDiagnostics({ env, runtime }: { env: BuildFacts; runtime: Runtime }): Fields {
  const target = redactText(env.target, 24) || 'unknown'
  const buildMode = redactText(env.mode, 24) || 'unknown'
  const sourceDigest = redactText(env.sourceDigest, 64)
  return {
    target,
    buildMode,
    sourceDigest,
    buildId:
      redactText(env.id, 100) || [target, buildMode, sourceDigest.slice(0, 12)].filter(Boolean).join('-'),
    page: pageOfLocation(runtime.location),
    arkWebVersion: arkWebVersionOf(runtime.navigator?.userAgent),
    ...(target === 'harmony' ? harmonyDeviceInfo(runtime) : {}),
  }
}

const DIAGNOSTIC_FIELDS =
  'target buildMode buildId sourceDigest page arkWebVersion deviceModel osFullName displayVersion requestId endpoint httpStatus bridgeVersion sdkApiVersion'

/** Only the fields that may be reported, with secrets masked. */
export function pickDiagnosticFields(fields: Fields): Fields {
  const read = (name: string) => {
    const value = fields[name]
    if (typeof value === 'number') return value
    if (name === 'requestId') return redactText(sanitizeRequestId(value), 100)
    if (name === 'endpoint') return redactText(beforeQuery(String(value ?? '')), 240)
    return redactText(value, 100)
  }
  const picked = DIAGNOSTIC_FIELDS.split(' ').map((name) => [name, read(name)] as const)
  return Object.fromEntries(picked.filter(([, value]) => value !== ''))
}

/** The report of an error as it is sent to the operators, without secrets and personal data. */
export function buildErrorReport(
  error: unknown,
  component: string,
  extra: Fields,
  { runtime, env }: { runtime: Runtime; env: BuildFacts },
): ErrorReport {
  const { name, message } = Object(error) as { name?: unknown; message?: unknown }
  const requestId = sanitizeRequestId(extra.requestId)
  const diagnostic = pickDiagnosticFields({ ...buildDiagnostics({ env, runtime }), ...extra })
  return {
    error: {
      name: redactText(name, 100) || 'Error',
      message: maskPersonalData(message ?? error),
    },
    component: beforeQuery(maskPersonalData(component)).slice(0, 100) || 'unknown',
    extra: {
      source: 'frontend',
      level: redactText(extra.level, 20) || 'error',
      url: pageOfLocation(runtime.location),
      userAgent: maskPersonalData(runtime.navigator?.userAgent, 200),
      ...(requestId && { requestId }),
      diagnostic,
    },
  }
}
