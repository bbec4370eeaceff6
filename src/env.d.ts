/// <reference types="vite/client" />

interface ImportMetaEnv {
  /**
   * Vite puts these values into the bundle at build time, so changing one takes effect with the
   * next build. Each is optional, so code that reads one has to cope with undefined.
   */
  readonly VITE_API_BASE?: string
  /** First password of staff whom the factory adds. Must equal the service's INITIAL_PASSWORD. */
  readonly VITE_INITIAL_PASSWORD?: string
  readonly VITE_BUILD_TARGET?: string
  readonly VITE_NATIVE_TARGETS?: string
  readonly VITE_BUILD_MODE?: string
  readonly VITE_BUILD_ID?: string
  readonly VITE_SOURCE_DIGEST?: string
  readonly VITE_CHANNEL?: string
  readonly VITE_PUBLIC_ORIGIN?: string
  /**
   * Like the others, this is text when it is set: "false" and "0" are truthy strings, so it has to
   * be compared with an expected value.
   */
  readonly VITE_FORCE_ONLINE?: string
  readonly VITE_ANDROID_SCANNER?: string
  readonly VITE_WECHAT_SCRIPT_URL?: string
  readonly VITE_UPDATE_SITE?: string
  readonly VITE_UPDATE_HOSTS?: string
  readonly VITE_UPDATE_HOSTS_IOS?: string
  readonly VITE_SUPPORT_PHONE?: string
  readonly VITE_SUPPORT_EMAIL?: string
  readonly VITE_OPERATOR_NAME?: string
  readonly VITE_SITE_ADDRESS?: string
  readonly VITE_WEB_APP_ADDRESS?: string
  readonly VITE_VIDEO_HOSTS?: string
  readonly VITE_FILING_LABEL?: string
  readonly VITE_FILING_NUMBER?: string
  readonly VITE_FILING_APPROVED?: string
  readonly VITE_FILING_SITE?: string
}
