import { changedFields, changesOfEdit } from '../edits'
import type { OutboxItem } from './item'

/** A write as far as newer ones must know it. */
export type Change = Pick<OutboxItem, 'subject' | 'payload' | 'createdAt'>

/** One thing that a write says, such as the salary of a person. Without a field it is all that the write says. */
interface Fact {
  about: string
  what: string
  /** Where it stands in the write's data; of rows there, which one. */
  field?: string
  row?: unknown
}

type Fields = Record<string, unknown>
type Rows = Fields[]

const fieldsOf = (value: unknown) => Object(value) as Fields
const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Rows) : [])

/** What an edit changes, field by field; a step such as "end it" has none. */
function edits(about: string, body: Fields): Fact[] {
  const fields = Object.keys(changesOfEdit(body))
  return fields.length ? fields.map((field) => ({ about, what: field, field })) : [{ about, what: '' }]
}

/** Of a price table each row says something of its own: a new price of one tier leaves the others as they were. */
const prices = ({ prices }: Fields, factOf: (row: Fields) => Pick<Fact, 'about' | 'what'>): Fact[] =>
  rowsOf(prices).map((row) => ({ ...factOf(row), field: 'prices', row }))
const priceInTier = (product: unknown, step: unknown, tier: unknown) => ({
  about: `prices/${product}`,
  what: `${step || ''}:${tier}`,
})

/** Somebody belongs to one team. */
const teamOf = (id: unknown): Fact[] => [{ about: `staff/${id}`, what: 'groupId' }]

const DECISION = /^post (\/.+\/\w+)\/approve$/
/** Somebody else may have answered the same request first: then there is nothing left to do. */
export const isDecision = ({ payload: { method, url } }: Pick<Change, 'payload'>) =>
  DECISION.test(`${method} ${url}`)

type FactReader = (ids: string[], body: Fields) => Fact[]

/** Addresses that say the same as others do, in other words. */
const SAID_AT: [address: RegExp, FactReader][] = [
  [
    /^put \/factory\/(?:staff|wages|\d+\/fixed-salary-employees)\/(\w+)$/,
    ([id], body) => edits(`staff/${id}`, body),
  ],
  [/^post \/factory\/staff\/(\w+)\/transfer$/, ([id]) => teamOf(id)],
  [/^post \/factory\/groups\/\w+\/(?:assign|members)$/, (_, body) => teamOf(body.userId ?? body.user_id)],
  [/^(?:post|delete) \/factory\/groups\/\w+\/(?:unassign|members)\/(\w+)$/, ([id]) => teamOf(id)],
  [/^put \/factory\/groups\/(\w+)(?:\/settings)?$/, ([id], body) => edits(`groups/${id}`, body)],
  [/^put \/factory\/products\/(\w+)$/, ([id], body) => edits(`products/${id}`, body)],
  [
    /^post \/product-prices\/batch$/,
    (_, body) => prices(body, ({ product_id }) => ({ about: `products/${product_id}`, what: 'unit_price' })),
  ],
  [
    /^post \/salary-rate\/tier-prices$/,
    (_, body) => prices(body, (row) => priceInTier(body.product_id, body.process_step_id, row.tier_id)),
  ],
  [
    /^put \/factory\/\d+\/salary-tiers\/(\w+)\/prices$/,
    ([tier], body) => prices(body, ({ id, product_id }) => priceInTier(id ?? product_id, '', tier)),
  ],
  // Who decides twice has changed his mind.
  [DECISION, ([request]) => [{ about: request!, what: 'decision' }]],
]

function factsOf({ subject, payload: { method, url, params, data } }: Pick<Change, 'subject' | 'payload'>) {
  const body = fieldsOf(data)
  for (const [address, said] of SAID_AT) {
    const found = address.exec(`${method} ${url}`)
    if (found) return said(found.slice(1), body)
  }
  if (subject) return [{ about: subject, what: '' }]
  const row = url + (params ? JSON.stringify(params) : '')
  // What is deleted twice is deleted once.
  if (method === 'delete') return [{ about: row, what: 'gone' }]
  return ['put', 'patch'].includes(method) ? edits(row, body) : []
}

interface TierSaid {
  tier: string
  people: number[]
  /** These are all who belong to the tier. */
  isWhole?: boolean
}

/** Which people a write puts into a wage tier. Each belongs to one, so all such writes touch each other. */
function tierSaid({ payload: { method, url, data } }: Pick<Change, 'payload'>): TierSaid | undefined {
  const { tier_id, user_id, user_ids } = fieldsOf(data)
  const list = /^\/factory\/\d+\/salary-tiers\/(\w+)\/bind-employees$/.exec(url)
  if (method !== 'post' || !(list || /^\/salary-rate\/bindings(\/batch)?$/.test(url))) return undefined
  const people = (Array.isArray(user_ids) ? user_ids : [user_id]).map(Number)
  return { tier: String(list?.[1] ?? tier_id), people, isWhole: Boolean(list) }
}

/** Those whom the newer write doesn't move; of a list that tells all of its tier, with those who have come. */
function peopleLeft(older: TierSaid, newer: TierSaid): number[] {
  const isSame = older.tier === newer.tier
  if (isSame && newer.isWhole) return []
  const left = older.people.filter((id) => !newer.people.includes(id))
  return isSame && older.isWhole ? [...left, ...newer.people] : left
}

/** The things that a write is about: writes that share one are sent one after another. */
export const subjectsOf = (write: Pick<Change, 'subject' | 'payload'>): string[] =>
  tierSaid(write) ? ['tiers'] : [...new Set(factsOf(write).map(({ about }) => about))]

const nameOf = ({ about, what }: Fact) => `${about} ${what}`

/** Nothing left: a newer write has said all of it anew. */
interface Overtaken {
  left?: Fields
}

/** What is left to say of an older write about people's tiers; nothing is told when the newer one doesn't touch it. */
function tiersLeft(data: unknown, older: TierSaid, newer: TierSaid): Overtaken | undefined {
  const people = peopleLeft(older, newer)
  if (String(people) === String(older.people)) return undefined
  const isList = older.isWhole && !(newer.isWhole && newer.tier === older.tier)
  return people.length || isList ? { left: { ...fieldsOf(data), user_ids: people } } : {}
}

/** What a write says of each thing that it is about. */
const valuesIn = (write: Change) =>
  new Map(
    factsOf(write).map((fact: Fact) => [nameOf(fact), fieldsOf(fact.row ?? write.payload.data)[fact.what]]),
  )

/**
 * What a newer write about the same leaves of an older one, or undefined when the two don't touch. An old price or role
 * would come back otherwise, also with an edit of something else, which holds the whole body.
 */
export function withoutOvertaken(older: Change, newer: Change): Overtaken | undefined {
  if (older.createdAt >= newer.createdAt) return undefined
  const { data } = older.payload
  const [tier, newTier] = [tierSaid(older), tierSaid(newer)]
  if (tier && newTier) return tiersLeft(data, tier, newTier)

  const said = valuesIn(newer)
  const facts = factsOf(older)
  const gone = facts.filter((fact) => said.has(nameOf(fact)))
  if (!facts.length) return undefined
  if (gone.length === facts.length) return {}
  const left = { ...fieldsOf(data) }
  for (const { field, row } of gone)
    if (row) left[field!] = rowsOf(left[field!]).filter((each) => each !== row)
    else delete left[field!]
  const { expected_snapshot: seen } = left
  if (!seen) return gone.length ? { left } : undefined

  const { about } = facts[0]!
  const isSaid = (what: string) => said.has(nameOf({ about, what }))
  for (const what of Object.keys(fieldsOf(data)).filter(isSaid)) {
    const now = said.get(nameOf({ about, what }))
    if (now === undefined) delete left[what]
    else left[what] = now
  }
  // The newer edit has changed what this one saw, and that is no conflict.
  left.expected_snapshot = Object.fromEntries(
    Object.entries(fieldsOf(seen)).filter(([what]) => !isSaid(what)),
  )
  const isUntouched = !gone.length && !Object.keys(changedFields(fieldsOf(data), left)).length
  return isUntouched ? undefined : { left }
}

/** Whether a newer write changes what an older one changes, and not only what that one sends along. */
export function isOverwritten(older: Change, newer: Change): boolean {
  const said = valuesIn(newer)
  const isShared = tierSaid(older) || factsOf(older).some((fact) => said.has(nameOf(fact)))
  return Boolean(isShared && withoutOvertaken(older, newer))
}
