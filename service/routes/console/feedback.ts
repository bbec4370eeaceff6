import { MAX_TEXT_LENGTHS } from '../../../src/core/format/textLengths'
import type { Feedback } from '../../../src/core/model/support'
import { groupBy } from '../../../src/core/groupBy'
import type { Api, ApiRequest } from '../../api'
import { minutesFromNow, now } from '../../clock'
import type { Database, Row } from '../../database'
import { number, plainText, text, without } from '../../fields'
import { refuse } from '../../refusal'

declare module '../../database' {
  interface Kinds {
    feature_request: FeatureRequest
    feature_wish: FeatureWish
    support_ticket: SupportTicket
  }
}

/** A feature that one or more users asked for. */
export interface FeatureRequest {
  category: string | null
  user_input: string
  /** The text without case, spaces and punctuation. Requests with the same words are merged. */
  words: string
  status: string
  last_seen: string
}
/** A user's request for a feature. */
interface FeatureWish {
  request_id: number
  user_id: number | null
}

export interface SupportTicket {
  user_id: number | null
  subject: string
  description: string
  status: string
  priority: string
  sla_due_at: string
  resolution: string
}

function contentOf({ body }: ApiRequest) {
  const content = plainText(body.content) || refuse('请填写反馈内容')
  return content.length > MAX_TEXT_LENGTHS.report
    ? refuse(`反馈内容请控制在${MAX_TEXT_LENGTHS.report}字以内`)
    : content
}

const wordsOf = (content: string) => content.toLowerCase().replace(/[\s\p{P}\p{S}]/gu, '') || content

/** Stores a user's request for a feature, merged with equal ones. Returns the feature's id. */
export function addFeatureRequest(
  db: Database,
  user_input: string,
  userId: number | null,
  { at = now(), category = null as string | null } = {},
) {
  const words = wordsOf(user_input)
  const known = db.first('feature_request', { words })
  const { id } = known
    ? db.change('feature_request', known.id, { last_seen: at })
    : db.insert('feature_request', {
        category,
        user_input,
        words,
        status: 'new',
        last_seen: at,
        created_at: at,
      })
  db.insert('feature_wish', { request_id: id, user_id: userId, created_at: at })
  return id
}

/** Hours until a ticket is due, by priority. */
const HOURS = { urgent: 4, high: 24, normal: 72 }

/** The lower the rating, the higher the priority. */
const priorityOf = (stars: number) => (stars === 1 ? 'urgent' : stars === 2 ? 'high' : 'normal')

/** Creates a ticket. Contact details are added to its text, because the console has no fields for them. */
export function openTicket(
  { db, account, body }: Pick<ApiRequest, 'db' | 'account' | 'body'>,
  content: string,
) {
  const stars = Math.trunc(number(body.rating)) || 0
  const priority = priorityOf(stars)
  const [first = ''] = content.split('\n', 1)
  const contact: Record<keyof Omit<Feedback, 'content' | 'feedback_type'>, [string, unknown]> = {
    nickname: ['姓名', text(body.nickname, 'partner') || account?.nickname],
    phone: ['手机', text(body.phone, 'name') || account?.phone],
    rating: ['评分', stars >= 1 && stars <= 5 && `${stars} 星`],
  }
  const contactLines = Object.values(contact).flatMap(([what, value]) => (value ? [`${what}：${value}`] : []))
  return db.insert('support_ticket', {
    user_id: account?.id ?? null,
    subject: first.length > 30 ? `${first.slice(0, 30)}…` : first,
    description: [content, contactLines.join('\n')].filter(Boolean).join('\n\n'),
    status: 'open',
    priority,
    sla_due_at: minutesFromNow(HOURS[priority] * 60),
    resolution: '',
  })
}

/** Feature requests are merged. All other feedback becomes a ticket, so that someone reads it. */
function feedback(request: ApiRequest) {
  const content = contentOf(request)
  if (request.body.feedback_type === 'feature')
    addFeatureRequest(request.db, content, request.account?.id ?? null)
  else openTicket(request, content)
}

const REQUEST_STATES = ['new', 'reviewed', 'planned', 'done', 'declined']
const TICKET_STATES = ['open', 'in_progress', 'pending_customer', 'resolved', 'closed']

const requestedState = ({ body }: ApiRequest, states: string[]) =>
  states.find((state) => state === body.status) ?? refuse('状态不正确')

/** All feature requests, latest first. They aren't paged, because the console shows only one page. */
function featureRequests({ db }: ApiRequest) {
  const wishes = groupBy(db.find('feature_wish'), ({ request_id }) => request_id)
  const list = db.find('feature_request').map((request) => {
    const wishesOfRequest = wishes.get(request.id) ?? []
    return {
      ...without(request, 'words'),
      count: wishesOfRequest.length,
      user_count: new Set(wishesOfRequest.map(({ user_id }) => user_id)).size,
      first_seen: request.created_at,
    }
  })
  return { list: list.sort((one, other) => other.last_seen.localeCompare(one.last_seen)) }
}

const isOver = ({ status }: SupportTicket) => status === 'resolved' || status === 'closed'

/** Sorts open tickets by due time, and closed ones below them. */
const byDueTime = (one: Row<SupportTicket>, other: Row<SupportTicket>) =>
  Number(isOver(one)) - Number(isOver(other)) ||
  (isOver(one) ? other.id - one.id : one.sla_due_at.localeCompare(other.sla_due_at))

/** Feature requests and support tickets. */
export function addFeedbackRoutes(api: Api) {
  api.post('/independent/feedback', feedback, { open: true })
  api.post('/independent/feedback/ticket', (request) => ({
    data: { ticket_id: openTicket(request, contentOf(request)).id },
  }))

  api.get('/admin/feature-requests', featureRequests)
  api.put('/admin/feature-requests/:id', (request) => {
    const feature = request.db.get('feature_request', request.id) ?? refuse('需求不存在', 404)
    return request.db.change('feature_request', feature.id, {
      status: requestedState(request, REQUEST_STATES),
    })
  })
  api.get('/support-tickets', ({ db, query }) => ({
    list: db.find('support_ticket', query.status ? { status: query.status } : {}).sort(byDueTime),
  }))
  api.patch('/support-tickets/:id', (request) => {
    const ticket = request.db.get('support_ticket', request.id) ?? refuse('工单不存在', 404)
    return request.db.change('support_ticket', ticket.id, {
      status: requestedState(request, TICKET_STATES),
      resolution: text(request.body.resolution, 'report'),
    })
  })
}
