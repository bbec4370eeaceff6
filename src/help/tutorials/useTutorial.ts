/*
 * Holds the state of one tutorial, from the choice of a scope to the completion of its steps. A
 * scope is loaded, selected and confirmed before `startTutorial` opens a session, while
 * `resumeTutorial` takes the scope from an existing session. Completing a step reports it to the
 * service, loads the progress again and then fetches the notice for the user. The list of steps
 * and the current step are derived from the catalogue, the session and the progress, so they
 * follow whenever one of these is replaced.
 */
import { computed, reactive, ref, shallowRef } from 'vue'
import { independentApi } from '@/core/api/independent'
import { tutorialApi } from '@/core/api/tutorials'
import { ApiError, isRejection } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import type { SupplierRelation } from '@/core/model/supplierBook'
import { useUserStore } from '@/core/stores/user'
import type {
  TutorialCatalog,
  TutorialScope,
  TutorialSession,
  TutorialStep,
  TutorialStepProgress,
} from '@/core/model/tutorials'
import { customerName } from '@/personal/ledgers/supplier/supplierBook'
import {
  canComplete,
  currentStepKey,
  type DerivedStep,
  deriveSteps,
  normalizeTutorialScope,
  tutorialErrorMessage,
  validateTutorialCatalog,
} from './catalog'
import { readBackStepResult, type ResultNotice } from './readBack'

/**
 * Adds the customers' names to a supplier's scopes, because a delivery entered in a tutorial is charged to
 * that customer.
 */
async function withPartners(scopes: TutorialScope[]): Promise<TutorialScope[]> {
  // Other users are spared the request for customers.
  if (!scopes.some(({ scope_type }) => scope_type === 'supplier_relation')) return scopes
  const customers = readList<SupplierRelation>(await independentApi.getSupplierRelations())
  // The keys are strings because a Map compares strictly: a numeric id 7 would never match the
  // scope id "7".
  const nameOf = new Map(customers.map((customer) => [String(customer.id), customerName(customer)]))
  return scopes.map((scope) =>
    scope.scope_type === 'supplier_relation' ? { ...scope, partner: nameOf.get(scope.scope_id) } : scope,
  )
}

/** State and functions of the tutorials. Their progress is stored only by the service. */
export function useTutorial() {
  const user = useUserStore()
  const scopes = shallowRef<TutorialScope[]>([])
  const scope = shallowRef<TutorialScope>()
  const confirmed = ref(false)
  const catalog = shallowRef<TutorialCatalog>()
  const session = shallowRef<TutorialSession>()
  const progress = shallowRef<TutorialStepProgress[]>([])
  const loading = ref(false)
  const loadError = ref('')
  const saving = ref(false)
  const savingStep = ref('')
  const saveError = ref('')
  // The notice of the last step that had one. Steps without a notice leave it in place.
  const result = shallowRef<ResultNotice>()
  /** The step to which the user has skipped ahead. It no longer matters once it is completed. */
  const skippedTo = ref('')
  /** Whether there is no tutorial for the user's position. */
  const hasNone = ref(false)

  // Runs `work` and turns its error into `loadError`, then calls `clear` to drop half-loaded
  // state. It doesn't pass the error on, so callers continue normally after a failure.
  async function load(work: () => Promise<void>, clear: () => void) {
    loading.value = true
    loadError.value = ''
    try {
      await work()
    } catch (failure) {
      loadError.value = tutorialErrorMessage(failure)
      clear()
    }
    loading.value = false
  }

  async function loadTutorialScopes() {
    if (!user.isLoggedIn) return
    await load(
      async () => {
        const response = await tutorialApi.getScopes()
        const received = Array.isArray(response?.scopes) ? response.scopes : []
        scopes.value = await withPartners(received.flatMap(normalizeTutorialScope))
        // Set before the error below is thrown, so that it survives. With two scopes received and
        // none usable it is true; with none received it is false, though both cases show the
        // error.
        hasNone.value = received.length > 0 && !scopes.value.length
        if (!scopes.value.length) throw new Error('服务端未返回可选教学范围，请稍后重试。')
      },
      () => (scopes.value = []),
    )
  }

  // Withdraws the confirmation, since it applied to the previous scope. `startTutorial` does
  // nothing until the user confirms again.
  function selectTutorialScope(chosen: TutorialScope) {
    scope.value = chosen
    confirmed.value = false
    loadError.value = ''
    saveError.value = ''
  }

  /** Loads the progress again. Needed after every step, because only the service knows what is completed. */
  async function refreshTutorialSession() {
    const { id } = session.value ?? {}
    if (!id) return
    saveError.value = ''
    try {
      const response = await tutorialApi.getSession(id)
      // A response without a session keeps the known one, so its id remains available for later
      // requests.
      session.value = response?.session ?? session.value
      progress.value = Array.isArray(response?.steps) ? response.steps : []
    } catch (failure) {
      saveError.value = tutorialErrorMessage(failure)
    }
  }

  function clearSession() {
    catalog.value = undefined
    session.value = undefined
    progress.value = []
  }

  async function startTutorial() {
    const chosen = scope.value
    // The check of `loading` keeps a second tap from opening another session while the first is
    // still under way.
    if (!user.isLoggedIn || !chosen?.tutorial_available || !confirmed.value || loading.value) return
    saveError.value = ''
    await load(async () => {
      // Checked before the session is opened, so a catalogue that fails the check leaves no new
      // session behind.
      const valid = validateTutorialCatalog(await tutorialApi.getCatalog(chosen), chosen)
      const { scope_type, scope_id } = chosen
      const opened = await tutorialApi.openSession({
        scope_type,
        scope_id,
        tutorial_key: valid.tutorial_key,
      })
      catalog.value = opened?.catalog ?? valid
      session.value = opened?.session
      // Handles its own errors through `saveError`. If only the progress can't be loaded, the
      // opened session is therefore kept.
      await refreshTutorialSession()
    }, clearSession)
  }

  /**
   * Continues an existing session. If it no longer exists or belongs to another user, loads the scopes to
   * choose from.
   */
  async function resumeTutorial(id: number, step: string) {
    // Only noted inside `load` and acted on after it. Loading the scopes within it would nest two
    // calls that share `loading` and `loadError`.
    let isUnavailable = false
    await load(async () => {
      try {
        const { session: existing, steps } = await tutorialApi.getSession(id)
        // Spreading an undefined session adds no fields and doesn't throw, so a missing session
        // gets as far as the check below.
        const [chosen] = await withPartners(normalizeTutorialScope({ ...existing, tutorial_available: true }))
        if (!existing || !chosen) return void (isUnavailable = true)
        catalog.value = validateTutorialCatalog(await tutorialApi.getCatalog(chosen), chosen)
        scope.value = chosen
        session.value = existing
        progress.value = Array.isArray(steps) ? steps : []
        skippedTo.value = step
      } catch (failure) {
        // An `ApiError` that isn't a rejection goes to `load`, which shows its message. After any
        // other error the user chooses a scope again.
        if (failure instanceof ApiError && !isRejection(failure)) throw failure
        isUnavailable = true
      }
    }, clearSession)
    if (isUnavailable) await loadTutorialScopes()
  }

  /** Completes a step. Returns whether the service has confirmed it. */
  async function completeTutorialStep(step: string): Promise<boolean> {
    const { id } = session.value ?? {}
    // Only one step is saved at a time; a further call returns false without a request.
    if (!id || saving.value) return false
    saving.value = true
    savingStep.value = step
    saveError.value = ''
    let isConfirmed = false
    try {
      await tutorialApi.completeStep(id, step)
      // Set as soon as the service has accepted the step. If reading back the result fails
      // afterwards, the method still returns true and the message appears in `saveError`.
      isConfirmed = true
      await refreshTutorialSession()
      result.value = (await readBackStepResult(step, scope.value?.partner)) ?? result.value
    } catch (failure) {
      const message = tutorialErrorMessage(failure)
      // The service may have marked the step as failed.
      if (!isConfirmed) await refreshTutorialSession()
      // Set after the refresh, which empties `saveError` when it starts and would otherwise erase
      // this message.
      saveError.value = message
    }
    saving.value = false
    savingStep.value = ''
    return isConfirmed
  }

  const steps = computed(() => deriveSteps(catalog.value?.steps, progress.value))
  const isOpen = (step: DerivedStep) =>
    step.status !== 'completed' && canComplete(step, session.value, progress.value)
  // The step skipped to counts only while it is open. Otherwise, for example with an unknown key
  // or after completion, the regular order decides.
  const currentKey = computed(() =>
    steps.value.some((step) => step.key === skippedTo.value && isOpen(step))
      ? skippedTo.value
      : currentStepKey(steps.value, session.value),
  )
  /**
   * The next step that can be done without the current one. Not every factory needs a warehouse or recipes.
   */
  const nextOpenStep = computed(() => {
    // Without the check for -1, `slice(0)` would search from the first step although there is no
    // current one. With the current step at index 1, the search starts at index 2.
    const place = steps.value.findIndex(({ key }) => key === currentKey.value)
    return place < 0 ? undefined : steps.value.slice(place + 1).find(isOpen)
  })

  // `reactive` unwraps the refs, so users of this object read and set fields such as `confirmed`
  // without `.value`.
  return reactive({
    scopes,
    scope,
    confirmed,
    catalog,
    session,
    loading,
    loadError,
    saving,
    savingStep,
    saveError,
    result,
    steps,
    hasNone,
    skippedTo,
    currentKey,
    nextOpenStep,
    // Without a later open step the key becomes empty, and `currentKey` returns to the regular
    // order.
    skipStep: () => (skippedTo.value = nextOpenStep.value?.key ?? ''),
    currentStep: computed(() => steps.value.find(({ key }) => key === currentKey.value)),
    /** The role for which the texts are written. */
    role: computed(() => session.value?.role || catalog.value?.role || scope.value?.role),
    isCompleted: computed(() => session.value?.status === 'completed'),
    canComplete: (step: TutorialStep) => canComplete(step, session.value, progress.value),
    loadTutorialScopes,
    selectTutorialScope,
    startTutorial,
    resumeTutorial,
    refreshTutorialSession,
    completeTutorialStep,
  })
}
export type Tutorial = ReturnType<typeof useTutorial>
