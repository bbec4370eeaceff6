import { randomUUID } from 'node:crypto'
import { text } from './fields'

const LIFE_MS = 5 * 60_000

/**
 * Returns functions that issue, read and redeem tickets. A ticket stands for a value and can be redeemed
 * once; afterwards, or once it has expired (by default after five minutes), its value is undefined.
 */
export function oneTimeTickets<T>(lifeMs = LIFE_MS) {
  const tickets = new Map<string, { value: T; until: number }>()

  /** The value of a ticket, which stays valid. */
  function read(ticket: unknown): T | undefined {
    const found = tickets.get(text(ticket))
    return found && found.until > Date.now() ? found.value : undefined
  }
  return {
    issue(value: T): string {
      const ticket = randomUUID()
      tickets.set(ticket, { value, until: Date.now() + lifeMs })
      return ticket
    },
    read,
    redeem(ticket: unknown): T | undefined {
      const value = read(ticket)
      tickets.delete(text(ticket))
      return value
    },
  }
}
