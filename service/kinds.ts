export type Fields = Record<string, unknown>
export type Row<T> = T & { id: number; created_at: string; updated_at?: string }

/**
 * What the rows of each kind hold, so that `db.find('place')` knows its places. Each subject declares its own kinds beside
 * their types, which are written `type Place = {…}`: an interface is not taken where plain fields are.
 *
 *     declare module '../database' {
 *       interface Kinds { place: Place }
 *     }
 */
export interface Kinds {
  any: Fields
}
export type Kind = keyof Kinds

/**
 * All that a type of the model names, in its rows as well, each field under its own name. An answer is made as such, so that
 * a field which the client calls otherwise, or would look for in vain, fails the types there:
 *
 *     const show = (row: Row<Contract>): Whole<LabourContract, 'signatures'> => ({ ...row, status: stateOf(row) })
 *
 * What only other services tell, or have another name for, is left out.
 */
export type AllFields<T, Without = never> = {
  [Field in keyof Required<T> as Exclude<Field, Without>]: Parts<T[Field], Without>
}
type Parts<T, Without> = T extends (infer Row)[]
  ? Parts<Row, Without>[]
  : T extends readonly unknown[]
    ? T
    : T extends object
      ? AllFields<T, Without>
      : T

/**
 * A row that holds all that a form sends, each field under its own name. A new field of the form then fails the types until
 * it is stored, where it would be dropped without a word:
 *
 *     interface Kinds { contract: Holding<NewContract, Contract> }
 */
export type StoredForm<
  Sent,
  T extends { [Field in keyof Required<Sent>]: unknown } = { [Field in keyof Required<Sent>]: Sent[Field] },
> = T
