export type Fields = Record<string, unknown>
export type Row<T> = T & { id: number; created_at: string; updated_at?: string }

/**
 * The type of each kind's rows, by which `db.find('place')` knows the type of its result. Each subject
 * declares its kinds next to their types:
 *
 *     declare module '../database' {
 *       interface Kinds { place: Place }
 *     }
 *
 * Write `type Place = {…}` if the rows are also passed as `Fields`, which an interface doesn't allow.
 */
export interface Kinds {
  any: Fields
}
export type Kind = keyof Kinds

/**
 * Requires all fields of a model type, also the optional ones and those of nested rows. Responses have this
 * type, so that a missing or misspelt field fails the types:
 *
 *     const show = (row: Row<Contract>): AllFields<LabourContract, 'signatures'> => ({ ...row })
 *
 * `Without` names fields that only other services send.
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
 * The type of a row that contains all fields of a form. A new field of the form fails the types until it is
 * stored, instead of being lost:
 *
 *     interface Kinds { contract: StoredForm<NewContract, Contract> }
 */
export type StoredForm<
  Sent,
  T extends { [Field in keyof Required<Sent>]: unknown } = { [Field in keyof Required<Sent>]: Sent[Field] },
> = T
