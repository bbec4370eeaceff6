type Field = HTMLInputElement | HTMLTextAreaElement

/** A word to search for is no content, and a tick or a choice is made again in one tap. */
const isTypedIn = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && !['search', 'checkbox', 'radio', 'file'].includes(target.type))

/** Of each open sheet, the topmost last. */
const open: Map<Field, unknown>[] = []

/** What was typed in the topmost sheet is with the service, or kept: nothing of it can be lost any more. */
export const typedIsSafe = () => open[open.length - 1]?.clear()

/**
 * Whether somebody has typed something that would be lost. What the application itself writes into a field is none, and
 * neither is what was typed and taken out again.
 */
export function useTypedContent() {
  const fields = new Map<Field, { before: string; typed?: string }>()
  return {
    /** The field as it was before the first letter. */
    noteFocus({ target }: Event) {
      if (isTypedIn(target) && !fields.has(target)) fields.set(target, { before: target.value })
    },
    noteTyping({ target }: Event) {
      const field = isTypedIn(target) && fields.get(target)
      if (field) field.typed = target.value
    },
    /** A wizard's earlier fields are gone from the page, their content is not. */
    exists: () =>
      [...fields].some(
        ([field, { before, typed }]) =>
          typed !== undefined && (field.isConnected ? field.value : typed).trim() !== before.trim(),
      ),
    begin() {
      fields.clear()
      open.push(fields)
    },
    end: () => void open.splice(open.indexOf(fields), 1),
  }
}
