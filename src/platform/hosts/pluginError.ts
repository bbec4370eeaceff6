/** A failure of a shell's plugin: its code, whether to keep quiet about it, and the text to show otherwise. */
export class PluginError extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly silent = false,
  ) {
    super(message)
  }
}

/** The plugin fails with plain text, with a code, or with the code as its message. */
export function readFailure(failure: unknown) {
  const facts = typeof failure === 'string' ? { message: failure } : failure
  const { code, message = '' } = Object(facts) as { code?: unknown; message?: unknown }
  return { name: String(code || message).trim(), message: String(message).trim() }
}
