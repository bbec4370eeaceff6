/**
 * Returns a function that gives whole numbers between two limits, both included. They look random, but are
 * the same at every start, so that the demonstration is predictable.
 */
export function seededNumbers(seed: number) {
  let state = seed
  return (least: number, most: number) => {
    state = (state * 48_271) % 2_147_483_647
    return least + (state % (most - least + 1))
  }
}
