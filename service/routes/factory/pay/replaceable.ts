import type { FormerPay } from '../../../../src/core/model/pay/wages'

/**
 * Work in open months that is paid by former terms, with a function that applies the current ones. New terms
 * apply only from the day on which they are set, so without this correction a mistyped price would be paid.
 */
export interface FormerPayCorrection extends Omit<FormerPay, 'difference'> {
  difference?: number
  /** What was corrected, for the audit log. */
  about: string
  replace: () => void
  /** People whose statements have to be updated, unless `replace` does that itself. */
  concerned?: () => number[]
}
