import type { Account } from '../accounts'
import { addDays, today } from '../clock'
import type { Database } from '../database'
import { priceEntry } from '../wages'
import type { WorkRecordFields } from '../workBook'
import { seededNumbers } from './steadyNumbers'

const PRODUCTS = [
  { product_name: '法兰盘钻孔', unit: '件', unit_price: 1.35, piece_rate_type: 'quantity' },
  { product_name: '轴套精车', unit: '件', unit_price: 2.6, piece_rate_type: 'quantity' },
  { product_name: '支架折弯', unit: '件', unit_price: 0.85, piece_rate_type: 'quantity' },
  { product_name: '铸件打磨', unit: 'kg', unit_price: 1.8, piece_rate_type: 'weight' },
  { product_name: '铜屑分拣', unit: 'kg', unit_price: 0.95, piece_rate_type: 'weight' },
] as const
/** The first product's price until some months ago. Older records keep it. */
const FORMER_PRICE = { unit_price: 1.2, daysAgo: 100 }

const PLACES = [
  { kind: 'factory', name: '永兴机加工厂', address: '城东工业园 8 号', contact: '许师傅', rate: 32000 },
  { kind: 'project', name: '滨江花园二期', address: '滨江路 126 号', contact: '老赵', rate: 30000 },
  { kind: 'factory', name: '顺达包装厂', address: '南环路 55 号', contact: '王姐', rate: null },
  { kind: 'project', name: '城南小学教学楼', address: '学府路 3 号', contact: '周工头', rate: 28000 },
] as const
/** The day on which the school was finished. Its last wages are still unpaid. */
const SCHOOL_ENDED = () => addDays(today(), -40)

/** A work record as a client would send it. */
export type Entry = Partial<Record<keyof WorkRecordFields, unknown>>

/** Creates the worker's products and places. Returns the places' ids and `work`, which adds a record. */
export function openDiary(db: Database, worker: Account) {
  const own = { user_id: worker.id }
  const products = PRODUCTS.map((product) => ({
    ...product,
    ...db.insert('work_product', { ...own, ...product }),
  }))
  const places = PLACES.map(({ rate, ...place }) => {
    const ended = place.name === '城南小学教学楼'
    return db.insert('work_place', {
      ...own,
      ...place,
      default_daily_rate_cents: rate,
      status: ended ? 'ended' : 'active',
      archived_at: ended ? `${SCHOOL_ENDED()} 18:20:00` : null,
    })
  })
  const [lathe, garden, packing, school] = places.map(({ id }) => id) as [number, number, number, number]

  function productOn(day: string, index: number) {
    const product = products[index]
    const isFormer = index === 0 && day < addDays(today(), -FORMER_PRICE.daysAgo)
    return product && isFormer ? { ...product, unit_price: FORMER_PRICE.unit_price } : product
  }

  return {
    db,
    own,
    between: seededNumbers(20270101),
    places: { lathe, garden, packing, school },
    /** The building site on which the worker was at that time. */
    siteOn: (day: string) => (day < SCHOOL_ENDED() ? school : garden),

    /** Adds a record. `product` is an index in `PRODUCTS`, and missing for work paid by time. */
    work(day: string, time: string, entry: Entry, product = -1) {
      const place = places.find(({ id }) => id === entry.place_id)
      const priced = priceEntry(entry, {
        product: productOn(day, product),
        placeDailyFen: place?.default_daily_rate_cents,
        ownHourlyFen: 2800,
      })
      return db.insert('work_record', {
        record_type: 'normal',
        work_content: null,
        place_id: null,
        temporary_location: null,
        paid_on_workday: 0,
        note: null,
        ...entry,
        ...priced,
        ...own,
        shift: 'day',
        work_date: day,
        work_time: `${day}T${time}`,
        created_at: `${day} ${time}:00`,
        paid_cents: 0,
        deleted_at: null,
      } as WorkRecordFields)
    },
  }
}
export type Diary = ReturnType<typeof openDiary>
