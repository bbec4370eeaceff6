import { changedFields, changesOfEdit } from '../edits'
import type { OutboxItem } from './item'

/** The parts of a write that are needed to compare it with newer ones. */
export type Change = Pick<OutboxItem, 'subject' | 'payload' | 'createdAt'>

/** One value that a write sets, such as a person's salary. Without `field`, it stands for the whole write. */
interface Fact {
  /** The record that the write changes, such as "staff/7". */
  about: string
  /** The name of the value, such as "monthly_salary". */
  what: string
  /** The field of the write's data that holds the value. If that is a list, `row` is the row in it. */
  field?: string
  row?: unknown
}

type Fields = Record<string, unknown>
type Rows = Fields[]

const fieldsOf = (value: unknown) => Object(value) as Fields
const rowsOf = (value: unknown) => (Array.isArray(value) ? (value as Rows) : [])

/** One fact for each field that an edit changes, or a single one for a step such as "end it". */
function editFacts(about: string, body: Fields): Fact[] {
  const fields = Object.keys(changesOfEdit(body))
  return fields.length ? fields.map((field) => ({ about, what: field, field })) : [{ about, what: '' }]
}

/** One fact for each row of a price table: a new price for one tier leaves the other tiers unchanged. */
const priceFacts = ({ prices }: Fields, factOf: (row: Fields) => Pick<Fact, 'about' | 'what'>): Fact[] =>
  rowsOf(prices).map((row) => ({ ...factOf(row), field: 'prices', row }))
const priceInTier = (product: unknown, step: unknown, tier: unknown) => ({
  about: `prices/${product}`,
  what: `${step || ''}:${tier}`,
})

/** A person belongs to one team, so a newer assignment replaces an older one. */
const teamFact = (id: unknown): Fact[] => [{ about: `staff/${id}`, what: 'groupId' }]

const DECISION = /^post (\/.+\/\w+)\/approve$/
/** Whether a write approves or rejects a request. */
export const isDecision = ({ payload: { method, url } }: Pick<Change, 'payload'>) =>
  DECISION.test(`${method} ${url}`)

type FactReader = (ids: string[], body: Fields) => Fact[]

/** Endpoints that change the same values as other endpoints, and how to read these values. */
const FACT_READERS: [address: RegExp, FactReader][] = [
  [
    /^put \/factory\/(?:staff|wages|\d+\/fixed-salary-employees)\/(\w+)$/,
    ([id], body) => editFacts(`staff/${id}`, body),
  ],
  [/^post \/factory\/staff\/(\w+)\/transfer$/, ([id]) => teamFact(id)],
  [/^post \/factory\/groups\/\w+\/(?:assign|members)$/, (_, body) => teamFact(body.userId ?? body.user_id)],
  [/^(?:post|delete) \/factory\/groups\/\w+\/(?:unassign|members)\/(\w+)$/, ([id]) => teamFact(id)],
  [/^put \/factory\/groups\/(\w+)(?:\/settings)?$/, ([id], body) => editFacts(`groups/${id}`, body)],
  [/^put \/factory\/products\/(\w+)$/, ([id], body) => editFacts(`products/${id}`, body)],
  [
    /^post \/product-prices\/batch$/,
    (_, body) =>
      priceFacts(body, ({ product_id }) => ({ about: `products/${product_id}`, what: 'unit_price' })),
  ],
  [
    /^post \/salary-rate\/tier-prices$/,
    (_, body) => priceFacts(body, (row) => priceInTier(body.product_id, body.process_step_id, row.tier_id)),
  ],
  [
    /^put \/factory\/\d+\/salary-tiers\/(\w+)\/prices$/,
    ([tier], body) => priceFacts(body, ({ id, product_id }) => priceInTier(id ?? product_id, '', tier)),
  ],
  // A second decision on the same request replaces the first.
  [DECISION, ([request]) => [{ about: request!, what: 'decision' }]],
]

function factsOf({ subject, payload: { method, url, params, data } }: Pick<Change, 'subject' | 'payload'>) {
  const body = fieldsOf(data)
  for (const [address, readFacts] of FACT_READERS) {
    const found = address.exec(`${method} ${url}`)
    if (found) return readFacts(found.slice(1), body)
  }
  if (subject) return [{ about: subject, what: '' }]
  const row = url + (params ? JSON.stringify(params) : '')
  // Deleting a row twice has the same effect as deleting it once.
  if (method === 'delete') return [{ about: row, what: 'deleted' }]
  return ['put', 'patch'].includes(method) ? editFacts(row, body) : []
}

interface TierAssignment {
  tier: string
  people: number[]
  /** `people` are all members of the tier. */
  isWhole?: boolean
}

/**
 * The people whom a write assigns to a wage tier. Each belongs to one tier only, so any two such writes may
 * concern the same person.
 */
function tierAssignmentOf({
  payload: { method, url, data },
}: Pick<Change, 'payload'>): TierAssignment | undefined {
  const { tier_id, user_id, user_ids } = fieldsOf(data)
  const list = /^\/factory\/\d+\/salary-tiers\/(\w+)\/bind-employees$/.exec(url)
  if (method !== 'post' || !(list || /^\/salary-rate\/bindings(\/batch)?$/.test(url))) return undefined
  const people = (Array.isArray(user_ids) ? user_ids : [user_id]).map(Number)
  return { tier: String(list?.[1] ?? tier_id), people, isWhole: Boolean(list) }
}

/**
 * The people whom the older write still has to assign. If it lists all members of a tier, the people whom the
 * newer write adds to that tier are included.
 */
function remainingPeople(older: TierAssignment, newer: TierAssignment): number[] {
  const isSame = older.tier === newer.tier
  if (isSame && newer.isWhole) return []
  const left = older.people.filter((id) => !newer.people.includes(id))
  return isSame && older.isWhole ? [...left, ...newer.people] : left
}

/**
 * The records that a write changes, such as "staff/7"; empty for a new entry without a `subject`. Writes to
 * the same one are sent in order.
 */
export const subjectsOf = (write: Pick<Change, 'subject' | 'payload'>): string[] =>
  tierAssignmentOf(write) ? ['tiers'] : [...new Set(factsOf(write).map(({ about }) => about))]

const nameOf = ({ about, what }: Fact) => `${about} ${what}`

/** What remains of an older write. Without `left`, a newer write replaces it entirely. */
interface Remainder {
  left?: Fields
}

/** What remains of an older assignment to tiers; undefined if the newer one doesn't affect it. */
function remainingAssignment(
  data: unknown,
  older: TierAssignment,
  newer: TierAssignment,
): Remainder | undefined {
  const people = remainingPeople(older, newer)
  if (String(people) === String(older.people)) return undefined
  const isList = older.isWhole && !(newer.isWhole && newer.tier === older.tier)
  return people.length || isList ? { left: { ...fieldsOf(data), user_ids: people } } : {}
}

/** The values that a write sets, by the names of its facts. */
const valuesIn = (write: Change) =>
  new Map(
    factsOf(write).map((fact: Fact) => [nameOf(fact), fieldsOf(fact.row ?? write.payload.data)[fact.what]]),
  )

/**
 * What remains of an older write after a newer one: the data in `left`, which is missing if nothing remains.
 * Undefined if the newer write doesn't affect the older one. Without this, an old price or role could come
 * back, even with an edit of another field, because each edit sends the whole row.
 */
export function remainderAfter(older: Change, newer: Change): Remainder | undefined {
  if (older.createdAt >= newer.createdAt) return undefined
  const { data } = older.payload
  const [tier, newTier] = [tierAssignmentOf(older), tierAssignmentOf(newer)]
  if (tier && newTier) return remainingAssignment(data, tier, newTier)

  const newValues = valuesIn(newer)
  const facts = factsOf(older)
  const replaced = facts.filter((fact) => newValues.has(nameOf(fact)))
  if (!facts.length) return undefined
  if (replaced.length === facts.length) return {}
  const left = { ...fieldsOf(data) }
  for (const { field, row } of replaced)
    if (row) left[field!] = rowsOf(left[field!]).filter((each) => each !== row)
    else delete left[field!]
  const { expected_snapshot: seen } = left
  if (!seen) return replaced.length ? { left } : undefined

  const { about } = facts[0]!
  const isReplaced = (what: string) => newValues.has(nameOf({ about, what }))
  for (const what of Object.keys(fieldsOf(data)).filter(isReplaced)) {
    const now = newValues.get(nameOf({ about, what }))
    if (now === undefined) delete left[what]
    else left[what] = now
  }
  // These fields were changed by the user's own newer edit, which is no conflict.
  left.expected_snapshot = Object.fromEntries(
    Object.entries(fieldsOf(seen)).filter(([what]) => !isReplaced(what)),
  )
  const isUntouched = !replaced.length && !Object.keys(changedFields(fieldsOf(data), left)).length
  return isUntouched ? undefined : { left }
}

/** Whether a newer write replaces a change of the older one, not just a value that it sends unchanged. */
export function isOverwritten(older: Change, newer: Change): boolean {
  const newValues = valuesIn(newer)
  const isShared = tierAssignmentOf(older) || factsOf(older).some((fact) => newValues.has(nameOf(fact)))
  return Boolean(isShared && remainderAfter(older, newer))
}
