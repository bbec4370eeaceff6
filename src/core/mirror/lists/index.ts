/** The lists that the native app reads from itself first, each as the service would answer it. */
export * from './announcements'
export * from './attendance'
export * from './pay'
export * from './people'
export * from './products'
export * from './stock'
export * from './trade'
export * from './work'
