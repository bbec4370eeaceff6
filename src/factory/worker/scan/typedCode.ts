/**
 * A label's text as somebody types it: Chinese keys give a wide colon, and nobody minds small letters. What is no label of
 * ours stays as it was typed.
 */
export function typedCode(typed: string): string {
  const plain = typed.normalize('NFKC').replace(/\s/g, '').toUpperCase()
  return /^TLX:[A-Z]+:\d+$/.test(plain) ? plain : typed.trim()
}
