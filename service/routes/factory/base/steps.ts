import type { Api, Ask } from '../../../api'
import type { Fields, Kind, Kinds, Row } from '../../../database'
import type { Right } from '../../../permissions'
import { refuse } from '../../../refusal'
import { needBoss, own } from './shared'

interface Step<K extends Kind> {
  /** The states that it leads on from, and the one that it leads to. */
  from: string[]
  to: string
  method?: 'post' | 'put'
  /** Of which the asker needs one; only the boss may where none is named. */
  rights?: Right[]
  /** Does what the step means, or refuses it, and answers what else changes in the document. */
  take?: (row: Row<Kinds[K]>, ask: Ask) => Partial<Kinds[K]>
  view?: (ask: Ask) => (row: Row<Kinds[K]>) => object
}

/**
 * The ways of a document from state to state, each with its address:
 *
 *     steps(api, '/factory/contracts', 'contract', { terminate: { from: ['active'], to: 'terminated' } })
 *
 * A step that was taken already, because its answer got lost, changes nothing; from any other state it is refused.
 */
export function steps<K extends Kind>(api: Api, path: string, kind: K, ways: Record<string, Step<K>>) {
  for (const [name, way] of Object.entries(ways)) {
    const { from, to, method = 'post', rights, take, view = () => (row) => row } = way
    api[method](`${path}/:id/${name}`, (ask) => {
      if (rights) ask.demand(...rights)
      else needBoss(ask)
      const row = own(ask, kind, ask.id)
      const { status } = row as Fields
      if (status === to) return view(ask)(row)
      if (!from.includes(String(status))) refuse('单据状态已变化，请刷新后重试', 409)
      const changes = { ...take?.(row, ask), status: to } as unknown as Partial<Kinds[K]>
      return view(ask)(ask.db.change(kind, row.id, changes))
    })
  }
}
