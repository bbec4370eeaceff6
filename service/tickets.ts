import { randomUUID } from 'node:crypto'
import { text } from './fields'

const LIFE_MS = 5 * 60_000

/** Tickets that stand for something for five minutes, and work once. */
export function oneTimeTickets<T>() {
  const held = new Map<string, { meaning: T; until: number }>()
  return {
    issue(meaning: T): string {
      const ticket = randomUUID()
      held.set(ticket, { meaning, until: Date.now() + LIFE_MS })
      return ticket
    },
    redeem(ticket: unknown): T | undefined {
      const found = held.get(text(ticket))
      held.delete(text(ticket))
      return found && found.until > Date.now() ? found.meaning : undefined
    },
  }
}
