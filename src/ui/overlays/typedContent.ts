import { typing } from '@/core/typing'

type Field = HTMLInputElement | HTMLTextAreaElement

/**
 * Whether an element is a field whose text counts as typed content. Search terms, ticks and choices don't:
 * they are quickly entered again.
 */
const isTypedIn = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && !['search', 'checkbox', 'radio', 'file'].includes(target.type))

interface Typed {
  before: string
  typed?: string
}

/** What was typed in a sheet since it was opened, or in a form on the page itself. */
interface Opening {
  fields: Map<Field, Typed>
  /** Number of submits that have no response yet. */
  sending: number
  /** The sheet was closed during a submit. */
  isClosed?: boolean
  /** The last submit got no response, so it may be saved. */
  isUnclear?: boolean
}

const begin = (): Opening => ({ fields: new Map(), sending: 0 })

/** The open sheets and page forms, the topmost last. */
const openings: Opening[] = []

/**
 * Whether closing would lose typed text. This includes earlier steps of a wizard, whose fields are no longer
 * on the page.
 */
const holdsTyped = ({ fields }: Opening) =>
  [...fields].some(
    ([field, { before, typed }]) =>
      typed !== undefined && (field.isConnected ? field.value : typed).trim() !== before.trim(),
  )
typing.isUnderWay = () => openings.some(holdsTyped)

let postponed: (() => void) | undefined
typing.whenNothingTyped = (act) => {
  if (typing.isUnderWay()) postponed ??= act
  else act()
}
function catchUp() {
  if (!postponed || typing.isUnderWay()) return
  const act = postponed
  postponed = undefined
  act()
}

/**
 * Marks the typed content of the topmost sheet as being submitted, until `end` is called. Call `markSafe` once
 * it is saved or queued: then only text that was typed since can still be lost.
 */
export function trackSubmit() {
  const opening = openings.at(-1) ?? begin()
  opening.sending++
  opening.isUnclear = false
  const sent = new Map([...opening.fields].map(([field, { typed }]) => [field, typed]))
  return {
    isClosed: () => Boolean(opening.isClosed),
    markSafe() {
      for (const [field, { typed }] of opening.fields)
        if (typed === sent.get(field)) opening.fields.set(field, { before: '' })
    },
    /** Stops protecting the typed content, because no retry could save it. */
    forget: () => opening.fields.clear(),
    /** There was no response: the content may be saved or not. */
    markUnclear: () => void (opening.isUnclear = true),
    end() {
      opening.sending--
      catchUp()
    },
  }
}

/**
 * Tracks whether the user has typed something that would be lost. Text that the application fills in doesn't
 * count, and neither does text that was removed again.
 */
export function useTypedContent() {
  let opening = begin()
  return {
    /** Remembers the field's text before the user changes it. */
    noteFocus({ target }: Event) {
      if (isTypedIn(target) && !opening.fields.has(target))
        opening.fields.set(target, { before: target.value })
    },
    noteTyping({ target }: Event) {
      const field = isTypedIn(target) && opening.fields.get(target)
      if (field) field.typed = target.value
    },
    exists: () => holdsTyped(opening),
    isSubmitting: () => opening.sending > 0,
    isUnclear: () => Boolean(opening.isUnclear),
    /** Starts tracking. If the sheet was closed during a submit, its earlier content still counts. */
    begin: () =>
      void openings.push((opening = { ...begin(), ...(opening.isClosed && { fields: opening.fields }) })),
    /** The user has discarded the content. */
    forget: () => opening.fields.clear(),
    /** The sheet was closed during a submit. */
    markClosed: () => void (opening.isClosed = true),
    end() {
      const place = openings.indexOf(opening)
      if (place >= 0) openings.splice(place, 1)
      catchUp()
    },
  }
}
