import { computed, reactive, shallowRef, type Ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { formatAmount2 } from '@/core/format/money'
import { formatQuantity } from '@/core/format/quantity'
import { readList } from '@/core/http/readList'
import type { IndependentProduct, IndependentWorkRecord, NewWorkRecord } from '@/core/model/independent'
import type { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import {
  rememberProduct,
  rememberRecordMode,
  remembersProduct,
  restoreLastProduct,
  type RecordMode,
} from '../recordMemory'
import { buildShareCardData, type ShareCardData } from '../share/shareCardData'
import type { WorkMoment } from '../useWorkMoment'
import type { WorkPlaceChoice } from '../useWorkPlaceChoice'
import {
  blankPiece,
  estimate,
  isByWeight,
  measuredFields,
  netWeight,
  outputText,
  type PieceEntry,
  unitOf,
  wrongInPiece,
} from './pieceEntry'
import type { QuickSalaryEntry } from './quickSalaryEntry'
import type { AttendanceEntry } from './attendanceEntry'

/** All fields of the record popup. */
export type PopupEntry = PieceEntry & { product: string } & QuickSalaryEntry & AttendanceEntry

/** What the forms of the popup share. Only one of them can submit an entry at a time. */
export interface PopupFrame extends Pick<ReturnType<typeof useSubmit<PopupEntry>>, 'faults' | 'submit'> {
  moment: WorkMoment
  place: WorkPlaceChoice
  close: () => void
}

interface RecordFormFrame extends PopupFrame {
  mode: Ref<RecordMode>
  products: () => IndependentProduct[]
  /** Called after saving, with the data for sharing the record. */
  recorded: (shown: ShareCardData) => void
}

/** Form for piecework, counted or weighed. A new entry starts with the last used product. */
export function useRecordForm({ moment, faults, submit, close, ...popup }: RecordFormFrame) {
  const entry = reactive(blankPiece())
  const product = shallowRef<IndependentProduct>()
  const key = useWriteKey()

  /** The latest records, to suggest a product if this device remembers none. */
  let recentRecords: IndependentWorkRecord[] = []
  function likelyProduct(products: IndependentProduct[]) {
    // A suggestion may be loaded late, so it must fit the selected tab and leave the fields as they are.
    const offered = products.filter((each) => isByWeight(each) === (popup.mode.value === 'weight'))
    const last = recentRecords
      .map(({ product_id }) => offered.find(({ id }) => id === product_id))
      .find(Boolean)
    return last ?? (offered.length === 1 ? offered[0] : undefined)
  }

  /** Selects the remembered product or, after a reload, updates the price of the selected one. */
  function followProducts() {
    const products = popup.products()
    product.value = product.value
      ? (products.find(({ id }) => id === product.value?.id) ?? product.value)
      : (restoreLastProduct(products) ?? likelyProduct(products))
  }

  async function recallProduct() {
    recentRecords = readList(await independentApi.getRecords({ pageSize: 20 }).catch(() => []))
    followProducts()
  }

  return reactive({
    entry,
    faults,
    product,
    calculatedNetWeight: computed(() => formatQuantity(netWeight(entry))),
    estimatedAmount: computed(() => estimate(product.value, entry)),
    isByWeight: computed(() => isByWeight(product.value)),
    followProducts,

    selectProduct(chosen: IndependentProduct) {
      product.value = chosen
      popup.mode.value = isByWeight(chosen) ? 'weight' : 'piece'
    },

    handleSubmit: () =>
      submit({
        wrong: () => wrongInPiece(product.value, entry),
        body: (): NewWorkRecord => ({
          product_id: product.value!.id,
          ...moment.recordFields(),
          ...measuredFields(product.value!, entry),
        }),
        key,
        send: (body, options) =>
          independentApi.createRecord(body, { ...options, summary: outputText(product.value!, entry) }),
        close() {
          rememberProduct(product.value!.id, product.value!.product_name ?? '')
          rememberRecordMode(popup.mode.value)
          close()
        },
        saved: (record, body) =>
          popup.recorded(
            buildShareCardData({
              productName: product.value?.product_name || '产品',
              quantity: isByWeight(product.value)
                ? `${body.net_weight}${unitOf(product.value!)}`
                : String(body.quantity),
              unit: isByWeight(product.value) ? '' : product.value?.unit,
              amount: formatAmount2(record?.amount ?? estimate(product.value, entry)),
              date: body.work_date,
            }),
          ),
      }),

    /** Starts a new entry; only the last used product is kept. */
    startEntry() {
      Object.assign(entry, blankPiece())
      key.renew()
      product.value = undefined
      followProducts()
      if (!remembersProduct()) void recallProduct()
    },
  })
}
export type RecordForm = ReturnType<typeof useRecordForm>
