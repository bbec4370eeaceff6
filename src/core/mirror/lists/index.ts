/** Lists that the native app reads from its mirror first, in the form in which the service returns them. */
export * from './announcements'
export * from './attendance'
export * from './pay'
export * from './people'
export * from './products'
export * from './stock'
export * from './trade'
export * from './work'
