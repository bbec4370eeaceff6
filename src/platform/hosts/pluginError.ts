/**
 * An error of a native plugin, with a message for the user. Silent ones, such as a cancelled sign-in, aren't
 * shown.
 */
export class PluginError extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly silent = false,
  ) {
    super(message)
  }
}

/**
 * Returns an error's message, and as `name` its code or else the message. Plugins throw plain text, a code,
 * or the code as the message.
 */
export function readFailure(failure: unknown) {
  const facts = typeof failure === 'string' ? { message: failure } : failure
  const { code, message = '' } = Object(facts) as { code?: unknown; message?: unknown }
  return { name: String(code || message).trim(), message: String(message).trim() }
}
