import { typing } from '@/core/typing'

type Field = HTMLInputElement | HTMLTextAreaElement

/** A word to search for is no content, and a tick or a choice is made again in one tap. */
const isTypedIn = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && !['search', 'checkbox', 'radio', 'file'].includes(target.type))

interface Typed {
  before: string
  typed?: string
}

/** A sheet from one opening to its end, or a form on the page itself. */
interface Opening {
  fields: Map<Field, Typed>
  /** What was typed is on its way. */
  sending: number
  /** Somebody has closed it meanwhile. */
  isLeft?: boolean
  /** What was sent last got no answer. */
  isUnclear?: boolean
}

const begin = (): Opening => ({ fields: new Map(), sending: 0 })

/** The topmost last. */
const openings: Opening[] = []

/** What would be lost with the sheet. A wizard's earlier fields are gone from the page, their content is not. */
const holdsTyped = ({ fields }: Opening) =>
  [...fields].some(
    ([field, { before, typed }]) =>
      typed !== undefined && (field.isConnected ? field.value : typed).trim() !== before.trim(),
  )
typing.isUnderWay = () => openings.some(holdsTyped)

let putOff: (() => void) | undefined
typing.afterwards = (act) => {
  if (typing.isUnderWay()) putOff ??= act
  else act()
}
function catchUp() {
  if (!putOff || typing.isUnderWay()) return
  const act = putOff
  putOff = undefined
  act()
}

/**
 * What was typed in the topmost sheet is on its way, until `end`. `isSafe` says that it is with the service, or kept: only
 * what has been typed since can still be lost.
 */
export function sendTyped() {
  const opening = openings.at(-1) ?? begin()
  opening.sending++
  opening.isUnclear = false
  const sent = new Map([...opening.fields].map(([field, { typed }]) => [field, typed]))
  return {
    isLeft: () => Boolean(opening.isLeft),
    isSafe() {
      for (const [field, { typed }] of opening.fields)
        if (typed === sent.get(field)) opening.fields.set(field, { before: '' })
    },
    /** No further try could save it. */
    isLost: () => opening.fields.clear(),
    /** Nobody knows whether the service has it. */
    isUnclear: () => void (opening.isUnclear = true),
    end() {
      opening.sending--
      catchUp()
    },
  }
}

/**
 * Whether somebody has typed something that would be lost. What the application itself writes into a field is none, and
 * neither is what was typed and taken out again.
 */
export function useTypedContent() {
  let opening = begin()
  return {
    /** The field as it was before the first letter. */
    noteFocus({ target }: Event) {
      if (isTypedIn(target) && !opening.fields.has(target))
        opening.fields.set(target, { before: target.value })
    },
    noteTyping({ target }: Event) {
      const field = isTypedIn(target) && opening.fields.get(target)
      if (field) field.typed = target.value
    },
    exists: () => holdsTyped(opening),
    isOnItsWay: () => opening.sending > 0,
    isUnclear: () => Boolean(opening.isUnclear),
    /** What could not be saved after the sheet was closed stands in it again. */
    begin: () =>
      void openings.push((opening = { ...begin(), ...(opening.isLeft && { fields: opening.fields }) })),
    /** The person has given it up. */
    forget: () => opening.fields.clear(),
    leave: () => void (opening.isLeft = true),
    end() {
      const place = openings.indexOf(opening)
      if (place >= 0) openings.splice(place, 1)
      catchUp()
    },
  }
}
