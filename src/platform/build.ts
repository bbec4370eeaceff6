const env = import.meta.env

/** What was decided when this build was made. Every reader of a build setting asks here. */
export const build = {
  /** The service's root as an absolute address; empty for a web build, which asks its own origin. */
  apiBase: env.VITE_API_BASE ?? '',
  /** The shell the build is made for: "android", "harmony", or "web". */
  target: env.VITE_BUILD_TARGET ?? 'web',
  mode: env.VITE_BUILD_MODE ?? env.MODE,
  id: env.VITE_BUILD_ID ?? '',
  sourceDigest: env.VITE_SOURCE_DIGEST ?? '',
  /** "store" when an app store distributes and updates the application. */
  channel: env.VITE_CHANNEL ?? '',
  publicOrigin: env.VITE_PUBLIC_ORIGIN ?? '',
  forceOnline: env.VITE_FORCE_ONLINE === '1',
}

export const isHarmonyBuild = build.target === 'harmony'
