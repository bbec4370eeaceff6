import { randomUUID } from 'node:crypto'
import { text } from './fields'

const LIFE_MS = 5 * 60_000

/**
 * Creates tickets that stand for a value, expire (by default after five minutes) and can be redeemed once.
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
