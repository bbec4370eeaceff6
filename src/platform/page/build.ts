const listOf = (setting = '') => setting.split(',').filter(Boolean)

/** Settings of this build. No other module reads the build's environment variables. */
export const build = {
  /** The service's absolute URL. Empty for a web build, which uses its own origin. */
  apiBase: import.meta.env.VITE_API_BASE ?? '',
  /** The shell the build is made for: "android", "harmony", or "web". */
  target: import.meta.env.VITE_BUILD_TARGET ?? 'web',
  /** Targets that run inside the native shell. */
  nativeTargets: listOf(import.meta.env.VITE_NATIVE_TARGETS ?? 'android'),
  mode: import.meta.env.VITE_BUILD_MODE ?? import.meta.env.MODE,
  id: import.meta.env.VITE_BUILD_ID ?? '',
  sourceDigest: import.meta.env.VITE_SOURCE_DIGEST ?? '',
  /** "store" when an app store distributes and updates the application. */
  channel: import.meta.env.VITE_CHANNEL ?? '',
  publicOrigin: import.meta.env.VITE_PUBLIC_ORIGIN ?? '',
  /** Whether lists always come from the service, never from the database on the device. */
  forceOnline: import.meta.env.VITE_FORCE_ONLINE === '1',
  /** Whether the Android shell's own scanner is tried before the camera. */
  androidScanner: import.meta.env.VITE_ANDROID_SCANNER !== '0',
  /** URL of WeChat's page script (version 1.6.0). If empty, WeChat's functions are off. */
  wechatScriptUrl: import.meta.env.VITE_WECHAT_SCRIPT_URL ?? '',
  /** The web site that names the newest version of the native application. */
  updateSite: import.meta.env.VITE_UPDATE_SITE ?? '',
  /** Hosts that a new version may be downloaded from, for each shell. */
  updateHosts: {
    android: listOf(import.meta.env.VITE_UPDATE_HOSTS),
    ios: listOf(import.meta.env.VITE_UPDATE_HOSTS_IOS),
  },
  /** The operator's support contacts. Empty ones aren't shown. */
  supportPhone: import.meta.env.VITE_SUPPORT_PHONE ?? '',
  supportEmail: import.meta.env.VITE_SUPPORT_EMAIL ?? '',
  /** The operator's name, its public web site, and where this application is served. */
  operator: import.meta.env.VITE_OPERATOR_NAME ?? '',
  siteAddress: import.meta.env.VITE_SITE_ADDRESS ?? '',
  webAppAddress: import.meta.env.VITE_WEB_APP_ADDRESS ?? '',
  /** Sites whose tutorial videos may be opened, each as ".example.com". */
  videoHosts: listOf(import.meta.env.VITE_VIDEO_HOSTS),
  /** The application's entry in the public register; its number counts as pending until it is approved. */
  filing: {
    label: import.meta.env.VITE_FILING_LABEL ?? '备案号',
    number: import.meta.env.VITE_FILING_NUMBER ?? '',
    approved: import.meta.env.VITE_FILING_APPROVED === '1',
    site: import.meta.env.VITE_FILING_SITE ?? '',
  },
}

export const isHarmonyBuild = build.target === 'harmony'
