import { getCurrentScope, reactive, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { staffApi } from '@/core/api/factory/people'
import { todayIsoDate } from '@/core/format/dates'
import { readDecimal } from '@/core/format/typedNumber'
import type { WriteOptions } from '@/core/http/client'
import type { ApiError } from '@/core/http/errors'
import { readList } from '@/core/http/readList'
import { groupReportText } from '@/core/model/work/groupReport'
import type { GroupReportResult, NewGroupReport, ProductionRecord } from '@/core/model/work/production'
import type { FactoryProduct } from '@/core/model/products/products'
import { idOf, useUserStore } from '@/core/stores/user'
import { localStore } from '@/platform/device/storage'
import { navigateBackOrHome } from '@/shell/routing/navigation'
import { confirmed } from '@/ui/forms/ask'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useDataChanged } from '@/ui/lists/useDataChanged'
import { useOnDemand } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { isWeighed, type Measure, wrongInMeasure } from '@/factory/work/recordQuality'
import { confirmPastDay } from '../confirmPastDay'

const LAST_PRODUCT = 'last_group_product'

interface GroupEntry extends Measure {
  product?: FactoryProduct
  workDate: string
}

const MISSING = { quantity: '请填写有效数量', gross: '请填写毛重和皮重', tare: '请填写毛重和皮重' }
const wrongInGroupReport = (entry: GroupEntry) => ({
  product: !entry.product && '请选择产品',
  ...wrongInMeasure(entry, entry.product, MISSING),
})

/** Describes the complete entry, in case it is refused later and has to be entered again. */
function entryText(entry: GroupEntry, roster: { name: string }[]) {
  const { product, quantity, gross, tare } = entry
  const output = isWeighed(product)
    ? `毛重${gross}皮重${tare}千克`
    : `${quantity.trim()}${product?.unit || '个'}`
  return [product?.name, output, `${roster.length}人（${roster.map(({ name }) => name).join('、')}）`].join(
    ' · ',
  )
}

async function readTeam(groupId: unknown) {
  const id = Number(groupId) || (await factoryApi.leaderCheck()).group_id
  if (!id) return null
  const [{ roster }, products] = await Promise.all([
    factoryApi.groupRoster(id),
    staffApi.getGroupBoundProducts(id),
  ])
  return { id, roster, products }
}

type Team = NonNullable<Awaited<ReturnType<typeof readTeam>>>

/**
 * Reports of the same output by other members. Every member may report it, and a second report would pay the
 * team twice.
 */
async function reportsOfOthers(entry: GroupEntry, { id: group_id }: Team) {
  const me = idOf(useUserStore().userInfo)
  const filter = { group_id, product_id: entry.product!.id, work_date: entry.workDate, pageSize: 200 }
  // Doesn't wait long on a weak connection, because the service checks for duplicates too.
  const records = await factoryApi.records(filter, { timeout: 3000 }).catch(() => [])
  const ofOthers = readList<ProductionRecord>(records).filter(
    ({ group_report_id, reported_by }) => group_report_id && reported_by !== me,
  )
  return { count: new Set(ofOthers.map((record) => record.group_report_id)).size, last: ofOthers[0] }
}

const isAnotherBatch = (reported: string) =>
  confirmed({
    title: '这是另外一批吗？',
    message: `${reported}。再报一次，每人会再记一次。`,
    cancel: '是同一批',
    confirm: '是另外一批',
  })

/**
 * Form that credits every member of a team with the same quantity. It asks first if another member has
 * already reported the product for that day.
 */
export function useGroupReport() {
  const { query } = useRoute()
  const router = useRouter()
  const page = getCurrentScope()
  /** Does nothing if the user left the page before the response arrived. */
  const leave = () => page?.active && navigateBackOrHome(router)

  const team = useOnDemand(() => readTeam(query.groupId))
  useDataChanged(['record', 'product', 'staff'], team.reload)

  const blank = () => ({ quantity: '', gross: '', tare: '' })
  const entry = reactive<GroupEntry>({ product: undefined, workDate: todayIsoDate(), ...blank() })
  function chooseProduct(id?: number) {
    entry.product = team.data?.products.find((product) => product.id === id)
    Object.assign(entry, blank())
    if (entry.product) localStore.set(LAST_PRODUCT, String(id))
  }

  void team.reload().then(() => {
    if (team.error) return
    if (!team.data) {
      toast.info('您尚未加入班组，无法集体上报')
      return leave()
    }
    if (!team.data.products.length) toast.info('本组尚未绑定产品，请老板在组织架构中为该组配置')
    chooseProduct(Number(query.product_id) || Number(localStore.get(LAST_PRODUCT)))
  })

  const { busy, faults, submit } = useSubmit<GroupEntry & { roster: object }>()
  const key = useWriteKey()
  const result = ref<GroupReportResult>()

  /** Number of reports by other members that the user has been asked about. */
  let knownReports = 0
  let isSameBatch = false

  async function confirmNew() {
    const { count, last } = await reportsOfOthers(entry, team.data!)
    knownReports = count
    const reporter = team.data!.roster.find(({ id }) => id === last?.reported_by)
    return !last || isAnotherBatch(groupReportText(reporter?.name, last))
  }

  /**
   * Sends the report. If the service knows of more reports by others than the user, it refuses: then the user
   * is asked again.
   */
  async function sendUnlessDuplicate(
    body: NewGroupReport,
    options: WriteOptions,
  ): Promise<GroupReportResult> {
    try {
      return await factoryApi.groupReport({ ...body, expected_snapshot: { reports: knownReports } }, options)
    } catch (failure) {
      const { conflict } = Object(failure) as Partial<ApiError>
      const reports = Number(conflict?.server?.reports)
      if (!reports) throw failure
      isSameBatch = !(await isAnotherBatch(conflict!.message))
      if (isSameBatch) throw failure
      knownReports = reports
      return sendUnlessDuplicate(body, options)
    }
  }

  async function send() {
    isSameBatch = false
    const end = await submit({
      wrong: () => ({
        ...wrongInGroupReport(entry),
        roster: !team.data?.roster.length && '花名册为空，无法上报',
      }),
      confirm: async () => (await confirmNew()) && confirmPastDay(entry.workDate),
      body: (): NewGroupReport => ({
        group_id: team.data!.id,
        product_id: entry.product!.id,
        product_name: entry.product!.name,
        unit: entry.product!.unit || '个',
        worker_ids: team.data!.roster.map(({ id }) => id),
        work_date: entry.workDate,
        gross_weight: isWeighed(entry.product) ? readDecimal(entry.gross) : undefined,
        tare_weight: isWeighed(entry.product) ? readDecimal(entry.tare) : undefined,
        total_quantity: isWeighed(entry.product) ? undefined : readDecimal(entry.quantity),
      }),
      key,
      send: (body, options) =>
        sendUnlessDuplicate(body, { ...options, summary: entryText(entry, team.data!.roster) }),
      // No error message if the user has just answered that it is the same batch.
      showError: (text) => isSameBatch || toast.fail(text),
      // Clears the entry, because sending it again would pay the whole team twice.
      close: () => Object.assign(entry, blank()),
      saved: (response) => (result.value = response),
    })
    if (end === 'kept') leave()
    // The team may have changed.
    if (end === 'refused') void team.reload()
  }

  return reactive({ team, entry, chooseProduct, busy, faults, send, result, leave })
}
