import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useRoute } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { salaryReportApi } from '@/core/api/factory/pay'
import type { DataChangedType } from '@/core/events'
import { errorText } from '@/core/http/errors'
import { formatMoney } from '@/core/format/money'
import { currentSalaryMonth } from '@/core/format/salaryMonth'
import type { SalaryReportRow } from '@/core/model/pay/wages'
import { hasUnsettledOutbox, listOutboxItems, subscribeOutbox } from '@/core/outbox/outbox'
import { checkSettlementReady, settlementBlockMessage } from '@/core/outbox/settlement'
import type { Right } from '@/core/model/people/rights'
import { useUserStore } from '@/core/stores/user'
import { useAddressMonth } from '@/ui/choices/useAddressMonth'
import { confirmed } from '@/ui/forms/ask'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import {
  approvableStatementIds,
  approveMonthStatements,
  canGenerateStatements,
  resultIfDoneElsewhere,
  excludedCount,
  generateMonthStatements,
  isHeldUpByExcluded,
  markMonthPaid,
  normalizeStatementSummary,
  statementStatusText,
} from './monthRun'

const WAGE_DATA: DataChangedType[] = ['record', 'salary', 'finance', 'hr', 'staff']

interface StepResult {
  ok: boolean
  message: string
  noResponse?: boolean
}

/** The next step for a month's wages; "paid" if none is left. */
export type MonthStep = 'generate' | 'approve' | 'pay' | 'paid'

/** Each step needs one of these rights. */
const RIGHTS_BY_STEP: Record<Exclude<MonthStep, 'paid'>, Right[]> = {
  generate: ['salary.generate'],
  approve: ['payroll.approve', 'salary.confirm'],
  pay: ['payroll.pay', 'salary.settle'],
}

/** The month's statements. If loading fails the list is empty, so that nothing can be approved. */
const statementsOf = (month: string) =>
  factoryApi.allSalaries({ month }).catch((failure) => {
    console.error('[SalaryReport] 加载工资单状态失败:', String(failure))
    return []
  })

/** Counts the entries of this device that the service hasn't recorded yet. */
function useUnsettledCount() {
  const count = ref(0)
  async function recount() {
    const items = await listOutboxItems().catch(() => [])
    count.value = items.filter((item) => hasUnsettledOutbox([item])).length
  }
  onScopeDispose(subscribeOutbox(() => void recount()))
  void recount()
  return { count, recount }
}

/**
 * The wage report of a month, at first the current one, with its filters, and the next step from statements
 * to payment. A step always applies to all teams of the month.
 */
export function useMonthRun() {
  const user = useUserStore()
  const month = useAddressMonth(currentSalaryMonth)
  const groupId = ref(0)
  /** The search text. A link to a person's wages starts with that name. */
  const searchText = ref(String(useRoute().query.name ?? ''))
  const unsettled = useUnsettledCount()

  const groups = useRows(() => factoryApi.groups(), ['staff'])
  const groupChoices = computed(() => {
    const named = (groups.data ?? []).filter(({ name }) => name)
    return named.length
      ? [{ value: 0, label: '全部班组' }, ...named.map(({ id, name }) => ({ value: id, label: name }))]
      : []
  })

  const loaded = useLatest(
    () => ({ month: month.value, group_id: groupId.value || undefined }),
    async (query) => {
      const [report, statements] = await Promise.all([
        salaryReportApi.report(query),
        statementsOf(query.month),
      ])
      const paid = Boolean(report.paid)
      const statement_summary = normalizeStatementSummary(report.statement_summary, paid)
      return { ...report, paid, statement_summary, statements, month: query.month }
    },
    WAGE_DATA,
  )
  const rows = computed((): (SalaryReportRow & { id: number })[] => {
    const wanted = searchText.value.toLowerCase()
    return (loaded.data?.list ?? [])
      .filter(({ name, phone }) => name.toLowerCase().includes(wanted) || phone?.includes(wanted))
      .map((row) => ({ ...row, id: row.user_id }))
  })

  const mayTake = (step: keyof typeof RIGHTS_BY_STEP) => RIGHTS_BY_STEP[step].some(user.hasPermission)
  /** Which steps the month is ready for, regardless of the user's rights. */
  const isDue = computed(() => {
    const { statements = [], statement_summary: summary } = loaded.data ?? {}
    return {
      generate: Boolean(summary && canGenerateStatements(summary)),
      approve: approvableStatementIds(statements).length > 0,
      pay: Boolean(summary?.can_mark_paid),
    }
  })
  const step = computed((): MonthStep | undefined => {
    const { data } = loaded
    if (!data?.list.length) return undefined
    if (data.paid) return 'paid'
    return (['generate', 'approve', 'pay'] as const).find((each) => isDue.value[each] && mayTake(each))
  })
  const hint = computed(() => {
    const { data } = loaded
    if (!data?.list.length) return ''
    const { total, can_mark_paid } = data.statement_summary
    if (!data.paid && !total)
      return mayTake('generate')
        ? '该月尚无工资单，请先生成工资后再批准'
        : '该月尚无工资单，等老板生成后才能批准'
    if (!data.paid && isHeldUpByExcluded(data.statements)) return '剩余待批行含异常数据，已暂缓整月批准'
    if (!step.value && isDue.value.approve) return '工资单已生成，等老板或有「审批工资」权限的人批准'
    if (!step.value && isDue.value.pay) return '工资单已批准，等老板或有「发放工资」权限的人发放'
    // Output reported from now on isn't in this report, and the next month can't be opened yet.
    const isClosedEarly = data.month === currentSalaryMonth() && (data.paid || can_mark_paid)
    return isClosedEarly ? '本月工资已批准，之后报的产量跟下个月工资一起发' : ''
  })

  const busy = ref(false)
  /**
   * Runs one step at a time. Afterwards it always reloads the report, because other users may have changed
   * the month.
   */
  async function run(act: () => Promise<StepResult>) {
    if (busy.value) return
    busy.value = true
    try {
      const { ok, message } = await act()
      if (ok) toast.success(message)
      else toast.fail(message)
      await loaded.reload()
    } finally {
      busy.value = false
    }
  }
  /** Keeps the idempotency key for the next attempt if there was no response. */
  function useRunKey(name: string) {
    let of = ''
    const key = useWriteKey(() => `${name}:${of}:${Date.now()}`)
    return async (month: string, act: (key: string) => Promise<StepResult>) => {
      of = month
      const requestKey = key.keyOf(month)
      const end = await act(requestKey)
      if (!end.noResponse) key.renew(requestKey)
      return end
    }
  }
  const withGenerateKey = useRunKey('salary.generate')
  const withPayKey = useRunKey('salary.report.pay')

  /** The text of a question. It says so if only one team is shown, because each step applies to all teams. */
  const questionText = (...lines: string[]) =>
    [...lines, ...(groupId.value ? ['现在只显示一个班组，这一步对所有班组生效。'] : [])].join('\n')

  async function generate(month: string) {
    const message = questionText(`确认生成 ${month} 工资单？本月报工和其他收入会汇总进正式工资单。`)
    if (!(await confirmed({ title: '生成工资单', message, confirm: '生成' }))) return
    await run(
      async () =>
        resultIfDoneElsewhere(month, await statementsOf(month)) ??
        withGenerateKey(month, (idempotencyKey) =>
          generateMonthStatements({ month, idempotencyKey, generateApi: factoryApi.generateSalaries }),
        ),
    )
  }

  async function approve(month: string) {
    const shown = loaded.data?.statements ?? []
    const { length } = approvableStatementIds(shown)
    const excluded = excludedCount(shown)
    if (!length) return toast.info('没有可批准的工资单')
    const message = questionText(
      `确认将 ${month} 中 ${length} 条工资单审核通过并批准？批准后将锁定。`,
      ...(excluded ? [`另有 ${excluded} 条异常数据，已自动排除。`] : []),
      ...(month === currentSalaryMonth() ? ['这个月还没结束：批准后才报的产量，跟下个月工资一起发。'] : []),
    )
    if (!(await confirmed({ title: '确认批准', message, confirm: '确认批准' }))) return
    // Loads the statements again: they may have changed while the question was open.
    await run(async () => {
      try {
        const statements = await factoryApi.allSalaries({ month })
        const ids = approvableStatementIds(statements)
        return (
          resultIfDoneElsewhere(month, statements) ??
          (await approveMonthStatements({ month, ids, approveApi: salaryReportApi.approve }))
        )
      } catch (failure) {
        return { ok: false, message: errorText(failure, '批准失败') }
      }
    })
  }

  async function isReady() {
    await unsettled.recount()
    const { ok, reason } = await checkSettlementReady()
    if (!ok) toast.fail(settlementBlockMessage(reason))
    return ok
  }
  async function pay(month: string) {
    const { total_workers, total_actual } = loaded.data!.summary
    const message = questionText(
      `确认将 ${month} 工资标记为已发放？操作后不可撤销。`,
      // The summary covers only the selected team, but everyone is paid.
      ...(groupId.value ? [] : [`共 ${total_workers} 人，实发合计 ${formatMoney(total_actual)}。`]),
    )
    if (!(await isReady())) return
    if (!(await confirmed({ title: '确认发放', message, confirm: '确认发放' }))) return
    if (!(await isReady())) return
    await run(() =>
      withPayKey(month, (idempotencyKey) =>
        markMonthPaid({ month, idempotencyKey, payApi: salaryReportApi.pay }),
      ),
    )
  }

  const ACTS = { generate, approve, pay }
  function act() {
    const [now, of] = [step.value, loaded.data?.month]
    if (now && now !== 'paid' && of && !busy.value) return ACTS[now](of)
  }

  return reactive({
    month,
    groupId,
    groupChoices,
    searchText,
    loaded,
    rows,
    step,
    hint,
    busy,
    unsettled: unsettled.count,
    status: computed(
      () => loaded.data && statementStatusText(loaded.data.statement_summary, loaded.data.paid),
    ),
    act,
  })
}
