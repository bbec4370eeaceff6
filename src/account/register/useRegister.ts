import { computed, onScopeDispose, reactive, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { accountApi } from '@/core/api/account'
import type { WriteOptions } from '@/core/http/client'
import { isRejection } from '@/core/http/errors'
import type { Flag, UserInfo } from '@/core/model/user'
import { startSession } from '@/core/stores/session'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { localStore, sessionStore } from '@/platform/device/storage'
import { faultIn } from '@/ui/forms/faults'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'
import { usePhoneCode } from '../fields/usePhoneCode'
import { requestedPage } from '../login/afterSignIn'
import { logLoginFailure, normalizeLoginReply } from '../login/signInReply'
import {
  factoryBody,
  hasCompletePhone,
  newRegistration,
  personalBody,
  type RegisterMode,
  type Registration,
  registrationFaults,
} from './registration'

/** The differences between the two modes. */
const MODES = {
  personal: {
    write(entry: Registration) {
      const body = personalBody(entry)
      return { body, send: (options: WriteOptions) => accountApi.register(body, options) }
    },
    done: ({ permanent_id }: UserInfo) => `注册成功！你的ID: #${permanent_id}`,
    home: '/home',
    tag: '注册失败:',
  },
  factory: {
    write(entry: Registration) {
      const body = factoryBody(entry)
      return { body, send: (options: WriteOptions) => factoryApi.register(body, options) }
    },
    done: ({ id, factory_id }: UserInfo) => `工厂注册成功！工号: #${id}，工厂ID: ${factory_id}`,
    home: '/factory/dashboard',
    tag: '工厂注册失败:',
  },
}
const FAILED = '注册失败，请稍后重试'

const NAME_PAUSE_MS = 500
const NAME_TAKEN = '该显示名已被使用，请换一个'

const NAMES_TRIED = 6
/** Returns the name with the first number that makes it available, or undefined if none does. */
async function findFreeName(name: string): Promise<string | undefined> {
  for (let number = 2; number < 2 + NAMES_TRIED; number++) {
    const similarName = `${name}${number}`
    const response = await accountApi.checkUsername(similarName).catch(() => undefined)
    if (!response) return undefined
    if (response.available) return similarName
  }
}

interface NameAvailability {
  available?: Flag
  /** A similar name that is available. */
  similarName?: string
}
/** Whether the service says that the name is taken. A response without the flag doesn't. */
const isTaken = (name?: NameAvailability) => name?.available != null && !name.available

/** Checks whether a name is available when the user pauses typing, and finds a similar one if it isn't. */
function useNameCheck(name: () => string) {
  const availability = ref<NameAvailability>()
  let timer: ReturnType<typeof setTimeout> | undefined
  watch(name, (typed) => {
    clearTimeout(timer)
    if (typed.length < 2) availability.value = undefined
    else timer = setTimeout(() => void check(typed), NAME_PAUSE_MS)
  })
  async function check(typed: string) {
    const response = await accountApi.checkUsername(typed).catch(() => undefined)
    // The response is for a name that has changed since.
    if (typed !== name()) return
    availability.value = response ?? undefined
    if (!isTaken(availability.value)) return
    const similarName = await findFreeName(typed)
    if (similarName && typed === name()) availability.value = { available: false, similarName }
  }
  onScopeDispose(() => clearTimeout(timer))
  return availability
}

const DRAFT = 'register_draft'
type Draft = { mode: RegisterMode; entry: Partial<Registration> }
/** After this time, the user of a shared phone is probably another one. */
const DRAFT_MINUTES = 15

/**
 * Restores the form after a reload or a visit to the privacy policy, without password and code. The draft
 * isn't kept after registering or after opening another page of the application, so that no other user sees
 * it.
 */
function useDraft(read: () => Draft | undefined): Draft | undefined {
  const storeDraft = () => {
    const draft = read()
    if (!draft) return
    const entry = { ...draft.entry, password: '', code: '' }
    sessionStore.setJson(DRAFT, { ...draft, entry, until: Date.now() + DRAFT_MINUTES * 60_000 })
  }
  window.addEventListener('pagehide', storeDraft)
  onScopeDispose(() => window.removeEventListener('pagehide', storeDraft))
  const storedDraft = sessionStore.getJson<Draft & { until: number }>(DRAFT)
  sessionStore.remove(DRAFT)
  const [pageLoad] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const isSamePage = pageLoad?.type !== 'navigate' && pageLoad?.name === window.location.href
  return isSamePage && storedDraft && storedDraft.until > Date.now() ? storedDraft : undefined
}

/**
 * State and functions of the registration form, for a worker or for a boss with a new factory. Its draft
 * survives a reload for some minutes.
 */
export function useRegister() {
  const route = useRoute()
  const router = useRouter()
  const store = useUserStore()
  const { busy, faults, refuse, submit: attempt } = useSubmit<Registration>()
  const key = useWriteKey()
  const leaving = ref(false)

  const queryText = (name: string) => String(route.query[name] ?? '').trim()
  const draft = useDraft(() => (leaving.value ? undefined : { mode: mode.value, entry }))
  const entry = reactive({ ...newRegistration(), inviteCode: queryText('invite_code'), ...draft?.entry })
  const mode = ref<RegisterMode>(draft?.mode ?? (queryText('role') === 'boss' ? 'factory' : 'personal'))
  const showsMore = ref(Boolean(entry.inviteCode))
  const inviterCode = computed(() => queryText('ref'))
  watch(inviterCode, (code) => code && (entry.referralCode = code), { immediate: true })

  const availability = useNameCheck(() => entry.username)
  const isNameTaken = computed(() => mode.value === 'personal' && isTaken(availability.value))
  function wrong() {
    const faults = registrationFaults(mode.value, entry)
    return { ...faults, username: faults.username || (isNameTaken.value && NAME_TAKEN) }
  }
  const sms = usePhoneCode(
    'register',
    () => entry.phone,
    () => refuse({ phone: !hasCompletePhone(entry) && '请输入正确的手机号' }),
    { failed: '发送失败，请稍后重试' },
  )

  /**
   * Opens the home page with a page load, as after signing in: no data of a former user stays in memory, and
   * the page is prepared for offline use.
   */
  function leaveFor(home: string) {
    leaving.value = true
    if (localStore.get('token')) hardNavigate(home, { replace: true })
    // If the browser stores nothing, a page load would lose the session.
    else void router.replace(home)
  }

  async function submit() {
    const { write, done, home, tag } = MODES[mode.value]
    const { body, send } = write(entry)
    const invitation = mode.value === 'factory' && entry.inviteCode
    await attempt({
      wrong,
      body: () => body,
      key,
      async send(_, options) {
        try {
          return normalizeLoginReply(await send(options)) ?? Promise.reject(new Error(FAILED))
        } catch (failure) {
          logLoginFailure(tag, failure)
          throw failure
        }
      },
      saved(session) {
        startSession(session)
        toast.success(done(session.user))
        // Reports to the service that the invitation was used, without waiting for it.
        if (invitation)
          void accountApi.markLeave({ inviteCode: invitation }, { quiet: true }).catch(() => undefined)
        leaveFor(requestedPage(route) ?? home)
      },
      failed: FAILED,
    })
  }

  function handleInvitation() {
    if (store.isLoggedIn && entry.inviteCode) {
      void router.replace({ path: '/mine', query: { invite_code: entry.inviteCode } })
    } else if (entry.inviteCode) {
      toast.info('正在加入工厂，邀请码已自动填入')
      // Checked now, so that users don't fill in the whole form in vain.
      accountApi.checkInvitation(entry.inviteCode).catch((failure: unknown) => {
        if (isRejection(failure)) toast.fail('工厂邀请码无效或已过期，请向老板要一个新的')
      })
    } else if (inviterCode.value) {
      toast.info('已自动关联好友邀请，注册后无需再填推广码')
    }
  }
  handleInvitation()

  return {
    entry,
    mode,
    showsMore,
    inviterCode,
    isInvitedToManage: queryText('role') === 'boss',
    availability,
    faults,
    isReady: computed(() => !faultIn(wrong())),
    busy: computed(() => busy.value || leaving.value),
    sms,
    submit,
  }
}
