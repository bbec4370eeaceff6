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
 *     const show = (row: Row<Contract>): Whole<Omit<LabourContract, 'signatures'>> => ({ ...row, status: stateOf(row) })
 */
export type Whole<T> = { [Field in keyof Required<T>]: Parts<T[Field]> }
type Parts<T> = T extends (infer Row)[] ? Parts<Row>[] : T extends object ? Whole<T> : T

/**
 * A row that holds all that a form sends, each field under its own name. A new field of the form then fails the types until
 * it is stored, where it would be dropped without a word:
 *
 *     interface Kinds { contract: Holding<NewContract, Contract> }
 */
export type Holding<Sent, T extends { [Field in keyof Required<Sent>]: unknown } = Whole<Sent>> = T
