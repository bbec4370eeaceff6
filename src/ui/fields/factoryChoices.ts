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

interface CreationQuestion {
  label: string
  placeholder?: string
  digits?: boolean
  longest?: TextKind
  /** What stands there at first. */
  usual?: string
  choices?: { value: string; label: string }[]
}

/** What a form can choose from, and how it is told to a person. */
export interface FactoryKind<Row extends Pickable> {
  noun: string
  load: () => Promise<unknown>
  shows: DataChangedType[]
  /** Beneath the name; can be searched for too. */
  detail: (row: Row) => string
  /** Found by these as well, though they are not shown. */
  words?: (row: Row) => string
  /** Names what can be typed to find one. */
  search: string
  /** Chosen already, the others keep their name. */
  isOffered?: (row: Row) => boolean
  /** How a missing one is made: whoever has one of the rights is asked for its name, and for this. */
  creation?: {
    rights: Right[]
    /** Who has them, for whoever has not. */
    by?: string
    asks?: Record<string, CreationQuestion>
    placeholder?: string
    hint?: string
    longest?: TextKind
    /** Where the usual words don't fit the thing. */
    says?: { name?: string; missing?: string; action?: string; done?: string; failed?: string }
    send: (body: { name: string }, options: WriteOptions) => Promise<Row>
  }
}

export interface FactoryFieldProps<Row extends Pickable> {
  modelValue?: number | null
  open?: boolean
  /** The chosen one's name as far as the form knows it, for as long as the list is on its way. */
  name?: string | null
  /** What it is called to choose none of them, where that is a choice. */
  none?: { title: string; subtitle?: string }
  /** Offers to choose nothing again. */
  clearable?: boolean
  /** Only these can be chosen here. */
  only?: (row: Row) => boolean
  /** The page's own list, such as the products of a team; nothing is made there. */
  rows?: Loaded<Row[]>
  /** No new ones here. */
  fixed?: boolean
  detail?: (row: Row) => string
  /** What the field says of the chosen one, where its name is not enough. */
  shown?: (row: Row) => string
  label?: string
  title?: string
  placeholder?: string
  fault?: Fault
  search?: string
  /** Searched for as soon as it opens. */
  wanted?: string
  empty?: string
}
export type FactoryFieldEvents<Row> = {
  /** Null only where none can be chosen. */
  'update:modelValue': (id: number | null) => void
  'update:open': (open: boolean) => void
  /** The whole row, for what follows from it: unit, price, terms. */
  pick: (row: Row | null) => void
}
export interface FactoryFieldSlots {
  /** In place of "new": what else leads to a missing one. */
  buttons?: (given: { word: string }) => VNode[]
}

/** The list of a kind, and how many fields of the page show it: twenty lines of a document ask once. */
const shared = new Map<unknown, { list: SharedList<Pickable>; fields: number }>()
type SharedList<Row> = Loaded<Row[]> & { reload: () => Promise<void>; add: (row: Row) => void }

function readOnce<Row extends Pickable>({ load }: FactoryKind<Row>): SharedList<Row> {
  let underWay: Promise<Row[]> | undefined
  /** A device's own copy of the list lacks them at first. */
  const made: Row[] = []
  const withMade = (rows: Row[]) => [...rows, ...made.filter(({ id }) => !rows.some((row) => row.id === id))]
  const list = useOnDemand(
    () =>
      (underWay ??= load()
        .then((answer) => withMade(readList<Row>(answer)))
        .finally(() => (underWay = undefined))),
  )
  return Object.assign(list, {
    add(row: Row) {
      made.push(row)
      list.data = withMade(list.data ?? [])
    },
  }) as SharedList<Row>
}

export function useFactoryChoices<Row extends Pickable>(kind: FactoryKind<Row>): SharedList<Row> {
  const held = shared.get(kind) ?? { list: readOnce(kind) as unknown as SharedList<Pickable>, fields: 0 }
  shared.set(kind, held)
  if (!held.fields++) void held.list.reload()
  useDataChanged(kind.shows, () => held.list.reload())
  onScopeDispose(() => --held.fields || shared.delete(kind))
  return held.list as unknown as SharedList<Row>
}
