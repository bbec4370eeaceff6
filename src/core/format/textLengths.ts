/** How long a text may be, by what it is: its field ends there, and the service refuses a longer one. */
export const MAX_TEXT_LENGTHS = {
  /** Whatever is nothing of the following. */
  text: 200,
  sign: 10,
  word: 20,
  name: 30,
  role: 40,
  partner: 50,
  title: 100,
  place: 120,
  address: 255,
  note: 500,
  remark: 1000,
  page: 2000,
  report: 5000,
  memo: 8000,
  /** Rows of a whole table. */
  table: 1_000_000,
}
export type TextKind = keyof typeof MAX_TEXT_LENGTHS
