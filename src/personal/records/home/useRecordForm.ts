import { computed, reactive, ref, shallowRef, type Ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { outbox } from '@/core/outbox/outbox'
import type { IndependentProduct } from '@/core/records/independent'
import { confirmed } from '@/ui/forms/ask'
import { toast } from '@/ui/overlays/toast'
import type { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { rememberProduct, rememberRecordMode, restoreLastProduct, type RecordMode } from '../recordMemory'
import { useProductForm } from '../products/useProductForm'
import { readFen } from '@/core/format/typedNumber'
import type { WorkMoment } from '../useWorkMoment'
import type { WorkPlaceChoice } from '../useWorkPlaceChoice'
import { isRestLeaveType, leaveQuestion, leaveSalaryTip, type AttendanceType } from './attendanceEntry'
import { estimate, isByWeight, measured, netWeight, wrongInPiece } from './pieceEntry'

/** What every form of the popup stands in. One entry at a time is on its way, whichever form it comes from. */
export interface PopupFrame {
  moment: WorkMoment
  place: WorkPlaceChoice
  submit: ReturnType<typeof useSubmit>['submit']
  close: () => void
}

const blankEntry = () => ({
  quantity: '',
  gross_weight: '',
  tare_weight: '',
  /** Undefined: a plain day of attendance. */
  record_type: undefined as AttendanceType | undefined,
  record_amount: '',
  leave_type: '',
  note: '',
})

interface RecordFormFrame extends PopupFrame {
  mode: Ref<RecordMode>
  products: () => IndependentProduct[]
  productAdded: (product: IndependentProduct) => void
}

/** Work paid by the piece or by weight, and the attendance, leave, overtime and penalties of monthly pay. */
export function useRecordForm({ moment, place, submit, close, ...popup }: RecordFormFrame) {
  const entry = reactive(blankEntry())
  const product = shallowRef<IndependentProduct>()

  const workMoment = () => ({
    work_date: moment.work_date,
    shift: moment.shift,
    work_time: moment.work_time,
  })

  function selectProduct(chosen: IndependentProduct) {
    product.value = chosen
    popup.mode.value = isByWeight(chosen) ? 'weight' : 'piece'
    showsProducts.value = false
  }

  /** A list that arrives late or anew brings the remembered product, or the chosen one's new price. */
  function followProducts() {
    const products = popup.products()
    product.value = product.value
      ? (products.find(({ id }) => id === product.value?.id) ?? product.value)
      : restoreLastProduct(products)
  }

  const pieceKey = useWriteKey()

  const handleSubmit = () =>
    submit({
      checks: [() => wrongInPiece(product.value, entry)],
      body: () => ({
        product_id: product.value!.id,
        ...workMoment(),
        ...measured(product.value!, entry),
      }),
      key: pieceKey,
      send: independentApi.createRecord,
      close() {
        rememberProduct(product.value!.id, product.value!.product_name ?? '')
        rememberRecordMode(popup.mode.value)
        close()
      },
    })

  /** Where each entry of the attendance form goes, and what is said once it is there. */
  function attendanceWrite() {
    const { record_type, leave_type, note } = entry
    if (!record_type) {
      return {
        domain: 'independent.attendance',
        url: '/independent/attendance/logs',
        body: { work_date: moment.work_date, status: 'work', ...(note && { note }) },
        done: '已登记今天出勤（月薪按天折算）',
      }
    }
    if (record_type === 'leave') {
      const { work_date } = moment
      return {
        domain: 'independent.leave',
        url: '/independent/mark-leave',
        body: {
          type: leave_type,
          start_date: work_date,
          end_date: work_date,
          ...(note && { reason: note }),
          ...workMoment(),
        },
        done: `已登记${leave_type}（${isRestLeaveType(leave_type) ? '不扣工资' : '按天扣本月工资'}）`,
      }
    }
    return {
      domain: `independent.${record_type}`,
      url: '/independent/records',
      body: {
        record_type,
        settlement_mode: 'daily',
        amount_cents: readFen(entry.record_amount),
        ...workMoment(),
        note: note || null,
        ...place.buildPlacePayload(),
      },
      done: record_type === 'overtime' ? '加班费已录入' : '罚款已录入',
    }
  }
  const attendanceKey = useWriteKey()

  function wrongInAttendance() {
    const { record_type, leave_type, record_amount } = entry
    if (record_type === 'leave') return leave_type ? undefined : '请选择假种'
    if (!record_type || readFen(record_amount)) return undefined
    return record_type === 'overtime' ? '请输入加班金额' : '请输入罚款金额'
  }

  const handleFixedSubmit = () =>
    submit({
      checks: [wrongInAttendance],
      confirm: async () => entry.record_type !== 'leave' || confirmed(leaveQuestion(entry.leave_type)),
      body: attendanceWrite,
      key: attendanceKey,
      send: ({ domain, url, body }, options) => outbox.post(domain, url, body, options),
      close() {
        rememberRecordMode('monthly')
        close()
      },
      saved: (_, { done }) => toast.success(done),
    })

  const showsProducts = ref(false)
  const newProduct = useProductForm((added) => {
    popup.productAdded(added)
    selectProduct(added)
  })

  return reactive({
    entry,
    product,
    calculatedNetWeight: computed(() => netWeight(entry)),
    estimatedAmount: computed(() => estimate(product.value, entry)),
    leaveSalaryTip: computed(() => leaveSalaryTip(entry.leave_type)),
    isByWeight: computed(() => isByWeight(product.value)),
    showsProducts,
    newProduct,
    selectProduct,
    followProducts,
    handleSubmit,
    handleFixedSubmit,

    selectRecordType(type: AttendanceType) {
      entry.record_type = type
      if (type === 'leave') entry.record_amount = ''
      else entry.leave_type = ''
    },

    /** Each opening is a new entry; only the remembered product comes along. */
    startEntry() {
      Object.assign(entry, blankEntry())
      pieceKey.renew()
      attendanceKey.renew()
      product.value = undefined
      followProducts()
    },
  })
}
export type RecordForm = ReturnType<typeof useRecordForm>
