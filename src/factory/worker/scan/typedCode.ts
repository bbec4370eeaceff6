/**
 * Corrects a typed label code: full-width characters, spaces and small letters. Other texts are only trimmed.
 */
export function typedCode(typed: string): string {
  const plain = typed.normalize('NFKC').replace(/\s/g, '').toUpperCase()
  return /^TLX:[A-Z]+:\d+$/.test(plain) ? plain : typed.trim()
}
