const env = import.meta.env

const listOf = (setting = '') => setting.split(',').filter(Boolean)

/** What was decided when this build was made. Every reader of a build setting asks here. */
export const build = {
  /** The service's root as an absolute address; empty for a web build, which asks its own origin. */
  apiBase: env.VITE_API_BASE ?? '',
  /** The shell the build is made for: "android", "harmony", or "web". */
  target: env.VITE_BUILD_TARGET ?? 'web',
  /** Targets that run inside the native shell. */
  nativeTargets: listOf(env.VITE_NATIVE_TARGETS ?? 'android'),
  mode: env.VITE_BUILD_MODE ?? env.MODE,
  id: env.VITE_BUILD_ID ?? '',
  sourceDigest: env.VITE_SOURCE_DIGEST ?? '',
  /** "store" when an app store distributes and updates the application. */
  channel: env.VITE_CHANNEL ?? '',
  publicOrigin: env.VITE_PUBLIC_ORIGIN ?? '',
  forceOnline: env.VITE_FORCE_ONLINE === '1',
  /** Whether the Android shell's own scanner is tried before the camera. */
  androidScanner: env.VITE_ANDROID_SCANNER !== '0',
  /** Where WeChat's page script (version 1.6.0) is served; empty: WeChat's own functions stay off. */
  wechatScriptUrl: env.VITE_WECHAT_SCRIPT_URL ?? '',
  /** The web site that names the newest version of the native application. */
  updateSite: env.VITE_UPDATE_SITE ?? '',
  /** Hosts that a new version may be downloaded from, separated by commas. */
  updateHosts: { android: listOf(env.VITE_UPDATE_HOSTS), ios: listOf(env.VITE_UPDATE_HOSTS_IOS) },
  /** Where users reach the operator; what is empty is not shown. */
  supportPhone: env.VITE_SUPPORT_PHONE ?? '',
  supportEmail: env.VITE_SUPPORT_EMAIL ?? '',
  /** The operator's name, its public web site, and where this application is served. */
  operator: env.VITE_OPERATOR_NAME ?? '',
  siteAddress: env.VITE_SITE_ADDRESS ?? '',
  webAppAddress: env.VITE_WEB_APP_ADDRESS ?? '',
  /** Sites whose tutorial videos may be opened, each as ".example.com". */
  videoHosts: listOf(env.VITE_VIDEO_HOSTS),
  /** The application's entry in the public register; its number counts as pending until it is approved. */
  filing: {
    label: env.VITE_FILING_LABEL ?? '备案号',
    number: env.VITE_FILING_NUMBER ?? '',
    approved: env.VITE_FILING_APPROVED === '1',
    site: env.VITE_FILING_SITE ?? '',
  },
}

export const isHarmonyBuild = build.target === 'harmony'
