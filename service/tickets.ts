import { randomUUID } from 'node:crypto'
import { text } from './fields'

const LIFE_MS = 5 * 60_000

/**
 * Returns functions that issue, read and redeem tickets. A ticket stands for a value and can be redeemed
 * once; afterwards, or once it has expired (by default after five minutes), its value is undefined.
 */
export function oneTimeTickets<T>(life = LIFE_MS) {
  const held = new Map<string, { meaning: T; until: number }>()

  /** The value of a ticket, which stays valid. */
  function read(ticket: unknown): T | undefined {
    const found = held.get(text(ticket))
    return found && found.until > Date.now() ? found.meaning : undefined
  }
  return {
    issue(meaning: T): string {
      const ticket = randomUUID()
      held.set(ticket, { meaning, until: Date.now() + life })
      return ticket
    },
    read,
    redeem(ticket: unknown): T | undefined {
      const meaning = read(ticket)
      held.delete(text(ticket))
      return meaning
    },
  }
}
