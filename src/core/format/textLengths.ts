/**
 * The maximum length of each kind of text. Input fields end there, and the service refuses longer texts.
 * Other texts use the kind with a suitable length: `word`, for example, also limits phone numbers.
 */
export const MAX_TEXT_LENGTHS = {
  /** Any other text. */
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
  /** A whole table, pasted as text. */
  table: 1_000_000,
}
export type TextKind = keyof typeof MAX_TEXT_LENGTHS
