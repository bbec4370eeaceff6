/** A value that another choice brings with it, until a person types their own. */
export function suggestion() {
  let suggested = ''
  return {
    /** What stands in the field from now on. */
    follow(typed: string, usual: string): string {
      if (typed && typed !== suggested) return typed
      return (suggested = usual)
    },
    forget: () => void (suggested = ''),
  }
}
