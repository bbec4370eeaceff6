/** Whether a person would lose what he is typing. The forms fill this in: before the first one is loaded nobody types. */
export const typing = {
  isUnderWay: () => false,
  /** Does what ends the page once nothing is lost by it. */
  afterwards: (act: () => void) => act(),
}
