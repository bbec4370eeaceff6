import { wholeFen } from '@/core/format/typedNumber'

/**
 * State of the amount input: the number being typed and, after "+" or "-", the number before the operator.
 */
export interface Keypad {
  readonly entry: string
  readonly operator?: '+' | '-'
  readonly first: string
}

const DIGITS = ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9'] as const
export type Key = (typeof DIGITS)[number] | '.' | '+' | '-' | 'back' | 'clear'

/** State before any input, and after an entry is saved. */
export const EMPTY: Keypad = { entry: '', first: '' }
const LONGEST = 10

/** Calculates "50 + 30" as 80. A negative result becomes 0; without a second number nothing changes. */
export function evaluated(keypad: Keypad): Keypad {
  const { entry, operator, first } = keypad
  if (!operator || !first || !entry) return keypad
  const result = Number(first) + (operator === '+' ? 1 : -1) * Number(entry)
  return { ...EMPTY, entry: String(Math.max(0, wholeFen(result * 100) / 100)) }
}

/** The state after a key press; unchanged if the key isn't possible, such as a second decimal point. */
export function press(keypad: Keypad, key: Key): Keypad {
  const { entry } = keypad
  switch (key) {
    case 'clear':
      return EMPTY
    case 'back':
      return { ...keypad, entry: entry.slice(0, -1) }
    case '.':
      return entry.includes('.') ? keypad : { ...keypad, entry: `${entry || '0'}.` }
    case '+':
    case '-':
      return entry ? { entry: '', operator: key, first: evaluated(keypad).entry } : keypad
    default:
      if (entry === '0') return { ...keypad, entry: key }
      return entry.length < LONGEST ? { ...keypad, entry: entry + key } : keypad
  }
}

/** The key for an event of a physical keyboard; undefined for other keys. */
export const keyOfKeyboard = (key: string): Key | undefined =>
  [...DIGITS, '.', '+', '-'].includes(key) ? (key as Key) : key === 'Backspace' ? 'back' : undefined

/** State with the given amount as its input. */
export const quickAmount = (yuan: number): Keypad => ({ ...EMPTY, entry: String(yuan) })

/** The input as it is displayed, such as "1,250" or "50 + 30". */
export function displayOf({ entry, operator, first }: Keypad): string {
  if (operator) return `${first} ${operator} ${entry || '0'}`
  const [whole = '', fraction] = (entry || '0').split('.')
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',')
  return fraction === undefined ? grouped : `${grouped}.${fraction}`
}

/** Amount in yuan; 0 while the second number is missing after an operator. */
export const amountOf = (keypad: Keypad) => Number(evaluated(keypad).entry) || 0
