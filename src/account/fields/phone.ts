export const isPhone = (phone: string) => /^1\d{10}$/.test(phone)

/** A number as contacts and keyboards write it ("+86 138-0000-0001") becomes the number that signs in. */
export const cleanPhone = (typed: string) =>
  typed
    .replace(/[\s-]/g, '')
    .replace(/^(\+86|(00)?86(?=1\d{10}$))/, '')
    .slice(0, 11)
