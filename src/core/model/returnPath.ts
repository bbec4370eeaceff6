/**
 * Whether an address that came from outside stays within the application. Browsers read "/\host", and "/", a tab and
 * "/host", as another site.
 */
export const isOwnPath = (path: string) => /^\/(?!\/)[^\\\p{Cc}]*$/u.test(path)
