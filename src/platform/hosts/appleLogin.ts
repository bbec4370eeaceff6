import { callNativePlugin, isNativePlatform, isNativePluginAvailable } from './native'
import { PluginError, readFailure } from './pluginError'

const TEXTS: Record<string, string> = {
  APPLE_LOGIN_CANCELED: '',
  APPLE_LOGIN_IN_PROGRESS: 'Apple 登录正在进行，请稍候',
  APPLE_CREDENTIAL_INVALID: 'Apple 登录凭证无效，请重试',
  APPLE_IDENTITY_TOKEN_MISSING: 'Apple 未返回身份令牌，请重试',
  APPLE_NONCE_MISSING: 'Apple 登录校验信息缺失，请重试',
  APPLE_LOGIN_FAILED: 'Apple 登录失败，请重试',
}

const errorOf = (code: string) => new PluginError(code, TEXTS[code] ?? '', code === 'APPLE_LOGIN_CANCELED')

function appleLoginError(failure: unknown): PluginError {
  const { name, message } = readFailure(failure)
  if (name in TEXTS) return errorOf(name)
  return new PluginError('APPLE_LOGIN_FAILED', message || TEXTS.APPLE_LOGIN_FAILED!)
}

export const isAppleLoginAvailable = () => isNativePlatform() && isNativePluginAvailable('AppleLogin')

/** Apple's proof of the user's identity, verified by the service. */
export interface AppleCredential {
  identityToken: string
  nonce: string
  userIdentifier: string
  /** Often empty: Apple doesn't return it at every sign-in. */
  authorizationCode: string
}

/**
 * Signs in with Apple through the native shell. Throws a `PluginError` on failure, and a silent one when the
 * user cancels.
 */
export async function requestAppleCredential(): Promise<AppleCredential> {
  let response: Partial<AppleCredential> | undefined
  try {
    response = await callNativePlugin('AppleLogin', 'login')
  } catch (failure) {
    throw appleLoginError(failure)
  }
  const read = (name: keyof AppleCredential) => String(response?.[name] ?? '').trim()
  const credential = {
    identityToken: read('identityToken'),
    nonce: read('nonce'),
    userIdentifier: read('userIdentifier'),
    authorizationCode: read('authorizationCode'),
  }
  const { authorizationCode: _, ...needed } = credential
  if (!Object.values(needed).every(Boolean)) throw errorOf('APPLE_CREDENTIAL_INVALID')
  return credential
}
