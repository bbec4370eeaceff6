/*
 * Guides a user through the tutorial of one of their roles and, in live mode, checks each step
 * against real data. A request is resolved to one of the user's own scopes, whose role selects the
 * list of steps in CATALOGUES. A stored session then keeps the done and failed steps for that user
 * and scope. Completing a step checks the session's owner, the scope, the step's existence and its
 * prerequisite before the data, and either moves the session on or records the failure. The two
 * report endpoints registered here don't use sessions.
 */
import type { Api, ApiRequest } from '../../api'
import { monthOf, today } from '../../clock'
import type { Row } from '../../database'
import { flag, text } from '../../fields'
import { refuse } from '../../refusal'
import { overview } from '../factory/reports/profit'
import { wagesByPerson } from '../factory/reports/wages'
import { factoryWideReport } from '../factory/reports/reporting'
import { peopleWithVisibleWages } from '../factory/base/managedPeople'
import { CATALOGUES, type Lesson } from './catalogues'

declare module '../../database' {
  interface Kinds {
    tutorial_session: TutorialSession
  }
}

interface Scope {
  scope_type: string
  scope_id: string
  role: string
  tutorial_available: boolean
}

/** A user's progress in one tutorial. */
interface TutorialSession extends Omit<Scope, 'tutorial_available'> {
  user_id: number
  tutorial_key: string
  mode: 'live' | 'sandbox'
  status: 'active' | 'completed'
  current_step: string
  done: string[]
  failed: string[]
}

/** The account, factory or customers for which the user can do a tutorial, entering real data. */
function scopesOf({ db, user }: ApiRequest): Scope[] {
  // Ids become strings because requestedScope compares them strictly with the text of a query, a
  // body or a stored session.
  const scope = (scope_type: string, id: number, role: string) => ({
    scope_type,
    scope_id: String(id),
    role,
    tutorial_available: Object.hasOwn(CATALOGUES, role),
  })
  // The factory and personal scopes exclude each other, while supplier relations are added to
  // either. A factory worker with two relations gets three scopes.
  return [
    user.factory_id
      ? scope('factory', user.factory_id, user.factory_role ?? 'worker')
      : scope('personal', user.id, 'freelancer'),
    ...db
      .find('supplier_relation', { user_id: user.id })
      .map(({ id }) => scope('supplier_relation', id, 'supplier')),
  ]
}

function requestedScope(
  request: ApiRequest,
  { scope_type, scope_id }: { scope_type?: unknown; scope_id?: unknown },
) {
  // Searching only the user's own scopes doubles as the permission check: another user's id isn't
  // found and ends in the 403.
  const scope = scopesOf(request).find(
    (each) => each.scope_type === scope_type && each.scope_id === text(scope_id),
  )
  if (!scope) return refuse('教学范围不属于当前账号，请重新选择', 403)
  return scope.tutorial_available ? scope : refuse('该身份教学尚未开放')
}

const headOf = ({ scope_type, scope_id, role }: Scope) => ({
  tutorial_key: `${role}-basics`,
  scope_type,
  scope_id,
  role,
})

/** The previous mandatory step, which has to be done first. */
const neededFor = (lessons: Lesson[], place: number) =>
  lessons
    .slice(0, place)
    .filter(({ isExtra }) => !isExtra)
    .slice(-1)
    .map(({ key }) => key)

/**
 * Needs a role that has a step list, which requestedScope ensures. For the boss's last step, the
 * optional ones before it are passed over, so its prerequisite is generate-first-salary. The first
 * step gets an empty list.
 */
const catalogOf = (scope: Scope) => ({
  ...headOf(scope),
  steps: CATALOGUES[scope.role]!.map(({ key, action }, index, all) => ({
    key,
    action,
    order: index + 1,
    prerequisites: neededFor(all, index),
  })),
})

function listScopes(request: ApiRequest) {
  if (!request.query.scope_type) return { scopes: scopesOf(request) }
  const scope = requestedScope(request, request.query)
  const { scope_type, scope_id, role } = scope
  return { resolved: { scope_type, scope_id, role }, catalog: catalogOf(scope), catalogs: [headOf(scope)] }
}

function begin(request: ApiRequest) {
  const { db, user, body } = request
  const scope = requestedScope(request, body)
  const catalog = catalogOf(scope)
  if (body.tutorial_key !== catalog.tutorial_key) refuse('教学目录已更新，请重新选择')
  if (!flag(body.mode_confirmed)) refuse('请先确认教学会写入真实业务数据')
  const mine = { ...headOf(scope), user_id: user.id }
  // The lookup ignores the mode, so starting again returns the existing session with its earlier
  // mode and progress, even if it is completed.
  const session =
    db.first('tutorial_session', mine) ??
    db.insert('tutorial_session', {
      ...mine,
      mode: body.mode === 'sandbox' ? 'sandbox' : 'live',
      status: 'active',
      current_step: catalog.steps[0]!.key,
      done: [],
      failed: [],
    })
  return { catalog, session }
}

const ownSession = ({ db, user, id }: ApiRequest) =>
  db.first('tutorial_session', { id, user_id: user.id }) ?? refuse('教学会话不存在', 404)

const progressOf = ({ done, failed }: TutorialSession) => [
  ...done.map((step_key) => ({ step_key, status: 'completed' })),
  ...failed.map((step_key) => ({ step_key, status: 'failed' })),
]

/** Marks a step as done and selects the next. The tutorial ends when only optional steps are left. */
function settle(request: ApiRequest, session: Row<TutorialSession>, key: string) {
  const lessons = CATALOGUES[session.role]!
  const done = [...session.done, key]
  const open = lessons.filter((lesson) => !done.includes(lesson.key))
  // Also true when nothing is open. For the boss, review-management-reports is mandatory and comes
  // last, so skipped optional steps don't keep the tutorial open after it.
  const isOver = open.every(({ isExtra }) => isExtra)
  // Steps that were skipped come after the remaining ones.
  const place = lessons.findIndex((lesson) => lesson.key === key)
  // If the boss completes configure-organization but skipped build-product-template, the next step
  // is assign-product-workflow. The skipped one is offered only when nothing later is open.
  const next = open.find((lesson) => lessons.indexOf(lesson) > place) ?? open[0]
  return request.db.change('tutorial_session', session.id, {
    done,
    failed: session.failed.filter((each) => each !== key),
    current_step: isOver ? '' : next!.key,
    status: isOver ? 'completed' : 'active',
  })
}

function complete(request: ApiRequest) {
  const session = ownSession(request)
  // Resolves the stored scope again, so a user who has left the factory since starting can't
  // continue its session.
  const { scope_id } = requestedScope(request, session)
  const lessons = CATALOGUES[session.role]!
  const place = lessons.findIndex(({ key }) => key === request.params.step)
  const lesson = lessons[place] ?? refuse('教学步骤不存在', 404)
  // Repeating a completed step changes nothing, which makes a retried request harmless.
  if (session.done.includes(lesson.key)) return session
  if (neededFor(lessons, place).some((key) => !session.done.includes(key))) refuse('请先完成前面的步骤')
  // Becomes false in sandbox mode and undefined for a step without a check; both count as done.
  const missing = session.mode === 'live' && lesson.missing?.(request, Number(scope_id))
  if (!missing) return settle(request, session, lesson.key)
  // The set keeps a step that fails repeatedly from being listed twice. Settling it later removes
  // it from the list.
  request.db.change('tutorial_session', session.id, { failed: [...new Set([...session.failed, lesson.key])] })
  // Throwing an error would roll back the change above.
  return Response.json({ code: 400, message: missing, data: null }, { status: 400 })
}

/**
 * Endpoints for tutorials. In live mode, a step can only be completed once the database contains what the
 * user was to enter. Sandbox mode doesn't check this.
 */
export function addTutorialRoutes(api: Api) {
  api.get('/tutorials/catalog', listScopes)
  api.post('/tutorial/sessions', begin)
  api.get('/tutorial/sessions/:id', (request) => {
    const session = ownSession(request)
    return { session, steps: progressOf(session) }
  })
  api.post('/tutorial/sessions/:id/steps/:step/complete', complete)

  // The reports that the last steps show.
  api.get('/factory/reports/summary', factoryWideReport(overview))
  api.get(
    '/factory/reports/salary',
    factoryWideReport((request) => {
      const wages = peopleWithVisibleWages(request)
      // Wages are computed for the current month and then reduced to the people whose wages this
      // user may see.
      return wagesByPerson(request, monthOf(today())).filter(({ id }) => wages.has(id))
    }),
  )
}
