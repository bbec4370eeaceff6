/**
 * Whether a path from outside leads to a page of this application. Browsers open "/\host" and "/", a tab and
 * "/host" as another site, so these are refused.
 */
export const isOwnPath = (path: string) => /^\/(?!\/)[^\\\p{Cc}]*$/u.test(path)
