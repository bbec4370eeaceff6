import type { Decision } from '../../../../src/core/model/decision'
import type { Api, ApiRequest } from '../../../api'
import { now } from '../../../clock'
import { anyKind, type Fields, type Kind, type Kinds, type Row, type AllFields } from '../../../database'
import { text } from '../../../fields'
import { rightsTo } from '../../../permissions'
import { conflict, refuse } from '../../../refusal'
import { sendMessage } from '../../messages'
import { audit, needBoss, ownRow } from './shared'

/** Whether a right covers this address. Without one, only the boss may take the step. */
const hasRightFor = (method: string, address: string) => rightsTo(method.toUpperCase(), address).length > 0

interface Step<K extends Kind> {
  /** States from which the step is allowed, and the state that it sets. */
  from: string[]
  to: string
  method?: 'post' | 'put'
  /** Checks and performs the step. Returns further fields to change in the document. */
  take?: (row: Row<Kinds[K]>, request: ApiRequest) => Partial<Kinds[K]>
  view?: (request: ApiRequest) => (row: Row<Kinds[K]>) => object
}

/**
 * Adds an endpoint for each status change of a document, here POST /factory/contracts/:id/terminate:
 *
 *     steps(api, '/factory/contracts', 'contract', { terminate: { from: ['active'], to: 'terminated' } })
 *
 * Only the boss may use it, unless a right covers its URL. Repeating a step changes nothing, because its
 * response may have been lost. From any other state it is refused.
 */
export function steps<K extends Kind>(
  api: Api,
  path: string,
  kind: K,
  statusChanges: Record<string, Step<K>>,
) {
  for (const [name, step] of Object.entries(statusChanges)) {
    const { from, to, method = 'post', take, view = () => (row) => row } = step
    const address = `${path}/:id/${name}`
    const isCoveredByRight = hasRightFor(method, address)
    api[method](address, (request) => {
      if (!isCoveredByRight) needBoss(request)
      const row = ownRow(request, kind, request.id)
      const { status } = row as Fields
      if (status === to) return view(request)(row)
      if (!from.includes(String(status))) refuse('单据状态已变化，请刷新后重试', 409)
      const changes = { ...take?.(row, request), status: to }
      return view(request)(request.db.change(anyKind(kind), row.id, changes) as Row<Kinds[K]>)
    })
  }
}

interface DecisionCallbacks<K extends Kind> {
  /** Describes the request in the message to the applicant and in the audit log. */
  describe: (row: Row<Kinds[K]>, request: ApiRequest) => string
  /** Performs the effects of an approval or rejection, or refuses the decision. */
  applyDecision: (row: Row<Kinds[K]>, request: ApiRequest) => void
}

function parseDecision({ body }: ApiRequest): AllFields<Decision> {
  const status =
    (['approved', 'rejected'] as const).find((each) => each === body.status) ?? refuse('请选择通过或驳回')
  return { status, reason: status === 'rejected' ? text(body.reason, 'note') : '' }
}

/**
 * Adds the endpoint `:id/approve`, which approves or rejects a request, by the `status` in the body, and
 * notifies the applicant. Only the boss may use it, unless a right covers its URL.
 */
export function decisions<K extends Kind>(
  api: Api,
  path: string,
  kind: K,
  { describe, applyDecision }: DecisionCallbacks<K>,
) {
  const isCoveredByRight = hasRightFor('post', `${path}/:id/approve`)
  api.post(`${path}/:id/approve`, (request) => {
    if (!isCoveredByRight) needBoss(request)
    const row = ownRow(request, kind, request.id)
    const { status, reason } = parseDecision(request)
    const before = (row as Fields).status
    if (before === status) return row
    if (before !== 'pending') conflict(row, { status }, '单据状态已变化，请刷新后重试')
    const reject_reason = reason || null
    const decision = { status, reject_reason, decided_by: request.user.id, decided_at: now() }
    const next = request.db.change(anyKind(kind), row.id, decision) as Row<Kinds[K]>
    applyDecision(next, request)
    const isApproved = status === 'approved'
    audit(
      request,
      '审批',
      `${isApproved ? '通过' : '驳回'}${String((next as Fields).user_name)}的${describe(next, request)}`,
    )
    const content = [
      `${describe(next, request)}：${isApproved ? '已通过' : '未通过'}`,
      reject_reason && `原因：${reject_reason}`,
    ]
    sendMessage(request.db, [{ id: Number((next as Fields).user_id) }], {
      type: 'system',
      title: isApproved ? '您的申请已通过' : '您的申请未通过',
      content: content.filter(Boolean).join('\n'),
    })
    return next
  })
}
