/** Protects unsaved input. The forms replace these functions when the first one is loaded. */
export const typing = {
  isUnderWay: () => false,
  /** Runs `act`, which may leave the page, once no unsaved input would be lost. */
  whenNothingTyped: (act: () => void) => act(),
}
