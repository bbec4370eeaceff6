import { onScopeDispose, type VNode } from 'vue'
import type { TextKind } from '@/core/format/textLengths'
import type { WriteOptions } from '@/core/http/client'
import type { DataChangedType } from '@/core/events'
import type { Right } from '@/core/model/people/rights'
import { readList } from '@/core/http/readList'
import type { Fault } from '../forms/faults'
import { useDataChanged } from '../lists/useDataChanged'
import { type Loaded, useOnDemand } from '../lists/useLatest'

export interface Pickable {
  id: number
  name: string
}

interface ExtraField {
  label: string
  placeholder?: string
  digits?: boolean
  textKind?: TextKind
  initialValue?: string
  choices?: { value: string; label: string }[]
}

/**
 * A kind of thing that the factory has, such as people or products: how to load, show and create it in a
 * `FactoryField`.
 */
export interface FactoryKind<Row extends Pickable> {
  noun: string
  load: () => Promise<unknown>
  /** When data of these types has changed, the list is loaded again. */
  shows: DataChangedType[]
  /** Shown below the name, and searched too. */
  detail: (row: Row) => string
  /** Also searched, but not shown. */
  words?: (row: Row) => string
  /** Placeholder of the search field. */
  search: string
  /** Whether a row can be chosen. Others still show their name if they were chosen before. */
  isOffered?: (row: Row) => boolean
  /** How a missing row is created. The form asks for its name and the `extraFields`. */
  creation?: {
    /** Users with one of these rights can create a row. */
    rights: Right[]
    /** Who has these rights ("老板或仓管"), shown to users without them if the list is empty. */
    by?: string
    extraFields?: Record<string, ExtraField>
    placeholder?: string
    hint?: string
    textKind?: TextKind
    /** Texts that replace the default ones. */
    texts?: { name?: string; missing?: string; action?: string; done?: string; failed?: string }
    send: (body: { name: string }, options: WriteOptions) => Promise<Row>
  }
}

/** The properties of all fields in `factoryFields.ts`. */
export interface FactoryFieldProps<Row extends Pickable> {
  modelValue?: number | null
  open?: boolean
  /** The chosen row's name, shown while the list isn't loaded or doesn't contain the row. */
  name?: string | null
  /** Offers "none" as an option, with these texts. */
  none?: { title: string; subtitle?: string }
  /** Whether the choice can be cleared. */
  clearable?: boolean
  /** Whether a row can be chosen in this field. */
  only?: (row: Row) => boolean
  /** The page's own list, such as the products of a team. New rows can't be created then. */
  rows?: Loaded<Row[]>
  /** New rows can't be created here. */
  fixed?: boolean
  detail?: (row: Row) => string
  /** The chosen row's text, if its name is not enough. */
  shown?: (row: Row) => string
  label?: string
  title?: string
  placeholder?: string
  fault?: Fault
  search?: string
  /** Text in the search field when the sheet opens. */
  initialSearch?: string
  empty?: string
}
export type FactoryFieldEvents<Row> = {
  /** Null only if the field may be empty. */
  'update:modelValue': (id: number | null) => void
  'update:open': (open: boolean) => void
  /** The whole row, for values that depend on it: unit, price, terms. */
  pick: (row: Row | null) => void
}
export interface FactoryFieldSlots {
  /** Replaces the button below the list that creates a row. `word` is the text in the search field. */
  buttons?: (search: { word: string }) => VNode[]
}

/**
 * The list of each kind, and how many fields of the page use it: the twenty lines of a document share one
 * request.
 */
const shared = new Map<unknown, { list: SharedList<Pickable>; fields: number }>()
type SharedList<Row> = Loaded<Row[]> & { reload: () => Promise<void>; add: (row: Row) => void }

function readOnce<Row extends Pickable>({ load }: FactoryKind<Row>): SharedList<Row> {
  let request: Promise<Row[]> | undefined
  /** Rows created here. A list that is loaded from this device's own copy doesn't contain them yet. */
  const createdRows: Row[] = []
  const withCreatedRows = (rows: Row[]) => [
    ...rows,
    ...createdRows.filter(({ id }) => !rows.some((row) => row.id === id)),
  ]
  const list = useOnDemand(
    () =>
      (request ??= load()
        .then((response) => withCreatedRows(readList<Row>(response)))
        .finally(() => (request = undefined))),
  )
  return Object.assign(list, {
    add(row: Row) {
      createdRows.push(row)
      list.data = withCreatedRows(list.data ?? [])
    },
  }) as SharedList<Row>
}

/** The list of a kind. It is loaded once for all fields on the page, and again when its data has changed. */
export function useFactoryChoices<Row extends Pickable>(kind: FactoryKind<Row>): SharedList<Row> {
  const entry = shared.get(kind) ?? { list: readOnce(kind) as unknown as SharedList<Pickable>, fields: 0 }
  shared.set(kind, entry)
  if (!entry.fields++) void entry.list.reload()
  useDataChanged(kind.shows, () => entry.list.reload())
  onScopeDispose(() => --entry.fields || shared.delete(kind))
  return entry.list as unknown as SharedList<Row>
}
