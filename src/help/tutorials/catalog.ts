import { errorText } from '@/core/http/errors'
import type {
  ScopedCatalog,
  TutorialCatalog,
  TutorialScope,
  TutorialSession,
  TutorialStep,
  TutorialStepProgress,
} from '@/core/model/tutorials'

/** The roles that have a tutorial, by type of scope. */
const SCOPE_ROLES: Record<string, string[]> = {
  personal: ['freelancer'],
  factory: ['boss', 'worker', 'warehouse', 'finance', 'manager'],
  supplier_relation: ['supplier'],
}

/** Returns the scope in a list, or an empty list if its id or a valid role is missing. Made for `flatMap`. */
export function normalizeTutorialScope(scope: Partial<TutorialScope>): TutorialScope[] {
  const { scope_type = '', scope_id, role = '', tutorial_available } = scope
  const roles = Object.hasOwn(SCOPE_ROLES, scope_type) ? SCOPE_ROLES[scope_type]! : []
  if (!roles.includes(role) || scope_id == null) return []
  return [
    {
      ...scope,
      scope_type,
      scope_id: String(scope_id),
      role,
      tutorial_available: tutorial_available === true,
    },
  ]
}

type ScopeIds = { scope_type?: unknown; scope_id?: unknown }
/** Compares the type and id of two scopes, but not the role. */
export const sameTutorialScope = (one?: ScopeIds, other?: ScopeIds) =>
  one?.scope_type === other?.scope_type && String(one?.scope_id) === String(other?.scope_id)

/**
 * Returns what is wrong with a tutorial for the chosen scope, if anything. Its entries must not be saved in
 * another ledger.
 */
function catalogFault(
  { resolved, catalog, catalogs }: ScopedCatalog,
  scope?: TutorialScope,
): string | undefined {
  const isPersonal = scope?.scope_type === 'personal'
  const isOfScope = (id: unknown) => id == null || String(id) === scope?.scope_id
  if (!scope || !catalog?.tutorial_key || !catalog.scope_type || !catalog.role)
    return '服务端教学目录不完整，请稍后重试。'
  if (!sameTutorialScope(resolved, scope) || resolved?.role !== scope.role)
    return '教学范围已变化，请重新选择后重试。'
  if (catalog.scope_type !== resolved.scope_type || catalog.role !== resolved.role)
    return '教学目录与当前身份范围不匹配，请重新选择后重试。'
  if (!isPersonal && catalog.scope_id == null) return 'catalog scope is incomplete'
  if (!isOfScope(catalog.scope_id)) return '教学目录与当前教学范围不匹配，请重新选择后重试。'
  if (!catalogs) return undefined
  const head = catalogs.find(({ tutorial_key }) => tutorial_key === catalog.tutorial_key)
  if (!head) return '教学目录不存在或已被更新，请重新选择后重试。'
  const isSame =
    head.scope_type === scope.scope_type &&
    head.role === scope.role &&
    (isPersonal || head.scope_id != null) &&
    isOfScope(head.scope_id)
  return isSame ? undefined : '教学目录 key 与当前身份范围不匹配，请重新选择后重试。'
}

/** Returns the tutorial in a response. Throws if it is incomplete, or if `scope` is missing or another one. */
export function validateTutorialCatalog(response: ScopedCatalog, scope?: TutorialScope): TutorialCatalog {
  const fault = catalogFault(response, scope)
  if (fault) throw new Error(fault)
  return response.catalog as TutorialCatalog
}

export interface DerivedStep extends TutorialStep {
  order: number
  status: string
}

/** Returns the steps with their number and status. Steps without progress are `pending`. */
export const deriveSteps = (steps: TutorialStep[] = [], progress: TutorialStepProgress[]): DerivedStep[] =>
  steps.map((step, index) => ({
    ...step,
    order: Number(step.order) || index + 1,
    status: progress.find(({ step_key }) => step_key === step.key)?.status ?? 'pending',
  }))

/** The key of the service's current step, or else of the first incomplete one. Empty if all are completed. */
export const currentStepKey = (steps: DerivedStep[], session?: TutorialSession) =>
  session?.current_step || steps.find(({ status }) => status !== 'completed')?.key || ''

/** Whether a step can be completed now: the session is active, and the step's prerequisites are completed. */
export const canComplete = (
  { prerequisites = [] }: TutorialStep,
  session: TutorialSession | undefined,
  progress: TutorialStepProgress[],
) =>
  session?.status === 'active' &&
  ['sandbox', 'live'].includes(session.mode) &&
  prerequisites.every((key) =>
    progress.some(({ step_key, status }) => step_key === key && status === 'completed'),
  )

/** The error's own message, or a general one if it has none. */
export const tutorialErrorMessage = (failure: unknown) =>
  errorText(failure, '网络或服务暂不可用，请稍后重试。')
