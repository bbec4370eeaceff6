/** Protects unsaved input. The forms replace these functions when the first one is loaded. */
export const typing = {
  isUnderWay: () => false,
  /**
   * Runs `act`, which may leave the page, at once or as soon as the user has saved or discarded all input.
   */
  whenNothingTyped: (act: () => void) => act(),
}
