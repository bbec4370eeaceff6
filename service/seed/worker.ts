import type { Account, AccountFields } from '../accounts'
import { addDays, daysOfMonth, lastMonths, minutesFromNow, today } from '../clock'
import type { Database } from '../database'
import { noteLeave } from '../routes/attendance'
import { priceEntry } from '../wages'
import type { WorkDayFields, WorkMonthFields, WorkPlaceFields, WorkRecordFields } from '../workBook'
import { seedCollections } from './collections'
import { seedDesk } from './desk'
import { seedOwnBook } from './ownBook'
import { seedPastFactory } from './pastFactory'
import { steadyNumbers } from './steadyNumbers'

const PRODUCTS = [
  { product_name: '法兰盘钻孔', unit: '件', unit_price: 1.35, piece_rate_type: 'quantity' },
  { product_name: '轴套精车', unit: '件', unit_price: 2.6, piece_rate_type: 'quantity' },
  { product_name: '支架折弯', unit: '件', unit_price: 0.85, piece_rate_type: 'quantity' },
  { product_name: '铸件打磨', unit: 'kg', unit_price: 1.8, piece_rate_type: 'weight' },
  { product_name: '铜屑分拣', unit: 'kg', unit_price: 0.95, piece_rate_type: 'weight' },
]
/** What the first product paid until some months ago: old entries keep that price. */
const FORMER_PRICE = { unit_price: 1.2, untilDaysAgo: 100 }

const PLACES = [
  { kind: 'factory', name: '永兴机加工厂', address: '城东工业园 8 号', contact: '许师傅', rate: 32000 },
  { kind: 'project', name: '滨江花园二期', address: '滨江路 126 号', contact: '老赵', rate: 30000 },
  { kind: 'factory', name: '顺达包装厂', address: '南环路 55 号', contact: '王姐', rate: null },
  { kind: 'project', name: '城南小学教学楼', address: '学府路 3 号', contact: '周工头', rate: 28000 },
] as const
/** The school was finished then; its last wages are still owed. */
const SCHOOL_ENDED_DAYS_AGO = 40

/** The months that the worker's own book goes back; before them he was in a factory. */
const MONTHS = 16

type Entry = Partial<Record<keyof WorkRecordFields, unknown>>

/** More than a year in the life of a piece worker, up to this morning. */
export function seedWorker(db: Database, worker: Account) {
  const own = { user_id: worker.id }
  const between = steadyNumbers(20270101)
  const months = lastMonths(MONTHS)
  const ago = (days: number) => addDays(today(), -days)
  const products = PRODUCTS.map((product) => db.insert('work_product', { ...own, ...product }))
  const places = PLACES.map(({ rate, ...place }) =>
    db.insert<WorkPlaceFields>('work_place', {
      ...own,
      ...place,
      default_daily_rate_cents: rate,
      status: 'active',
      archived_at: null,
    }),
  )
  const [lathe, garden, packing, school] = places.map(({ id }) => id)
  db.change<WorkPlaceFields>('work_place', school!, {
    status: 'ended',
    archived_at: `${ago(SCHOOL_ENDED_DAYS_AGO)} 18:20:00`,
  })

  function work(day: string, time: string, entry: Entry, product = -1) {
    const place = places.find(({ id }) => id === entry.place_id)
    const former = product === 0 && day < ago(FORMER_PRICE.untilDaysAgo)
    const priced = priceEntry(entry, {
      product: products[product] && {
        ...products[product],
        ...(former && { unit_price: FORMER_PRICE.unit_price }),
      },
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
    })
  }

  function weigh(day: string, time: string, product: number) {
    const tare = between(12, 24) / 10
    const gross = Number((tare + between(240, 620) / 10).toFixed(1))
    work(day, time, { gross_weight: gross, tare_weight: tare }, product)
  }

  /** Saturdays go to building sites, or to whoever needs a hand for a day. */
  function saturday(day: string, luck: number) {
    const site = day < ago(SCHOOL_ENDED_DAYS_AGO) ? school : garden
    const where =
      luck % 7 === 0 ? { temporary_location: '幸福小区搬砖' } : { place_id: luck % 3 ? site : lathe }
    work(day, '17:30', {
      settlement_mode: 'daily',
      ...('temporary_location' in where
        ? { input_mode: 'direct', amount_cents: 26000 }
        : { input_mode: 'rate', day_work_ratio: luck <= 25 ? 0.5 : 1 }),
      ...where,
      work_content: '搬运装车',
      paid_on_workday: luck % 5 === 0 ? 1 : 0,
    })
  }

  function weekday(day: string, luck: number) {
    work(day, '11:40', { quantity: between(68, 112) }, luck % 3)
    if (luck % 4 === 0) weigh(day, '16:20', 3 + (luck % 2))
    else work(day, '17:10', { quantity: between(46, 84) }, (luck + 1) % 3)
    if (luck > 82)
      work(day, '20:30', {
        record_type: 'overtime',
        amount_cents: between(6, 12) * 1000,
        place_id: lathe,
        note: '赶货加班',
      })
    if (luck % 17 === 0)
      work(day, '21:00', {
        settlement_mode: 'hourly',
        input_mode: 'rate',
        work_hours: between(4, 7) / 2,
        work_content: '夜间打包',
        place_id: packing,
      })
  }

  // One month he worked for a salary, and only marked his days.
  const salaried = months.at(-5)!
  db.insert<WorkMonthFields>('work_month', {
    ...own,
    salary_month: salaried,
    monthly_salary_cents: 680000,
    full_attendance_days: 26,
  })
  for (const day of months.flatMap(daysOfMonth)) {
    if (day >= today()) break
    const [date, luck] = [new Date(`${day}T00:00:00`).getDay(), between(1, 100)]
    if (date === 0) continue
    if (luck <= 3)
      noteLeave(db, {
        ...own,
        work_date: day,
        ...(luck < 3 ? { work_content: '事假', note: '家里有事' } : REST),
      })
    else if (day.startsWith(salaried))
      db.insert<WorkDayFields>('work_day', { ...own, work_date: day, status: 'work', note: '' })
    else if (date === 6 && luck <= 60) saturday(day, luck)
    else weekday(day, luck)
  }
  work(ago(9), '18:00', { record_type: 'penalty', amount_cents: 2000, note: '图纸看错，返工两件' })

  // What was entered twice or wrongly lies in the recycle bin, the oldest of it for too long.
  const wrong: [daysAgo: number, entry: Entry, product?: number][] = [
    [20, { record_type: 'overtime', amount_cents: 8000, place_id: lathe }],
    [4, { settlement_mode: 'daily', amount_cents: 26000, temporary_location: '幸福小区搬砖' }],
    [1, { quantity: 64 }, 0],
  ]
  for (const [daysAgo, entry, product] of wrong) {
    const { id } = work(ago(daysAgo), '17:40', entry, product)
    db.change<WorkRecordFields>('work_record', id, { deleted_at: `${ago(daysAgo)} 19:05:00` })
  }

  const day = today()
  const early = { record_type: 'overtime', amount_cents: 6000, place_id: lathe, note: '早到装夹具' }
  const morning: [time: string, entry: Entry, product?: number][] = [
    ['07:20', early],
    ['09:30', { quantity: 86 }, 0],
    ['11:20', { quantity: 42 }, 1],
    ['11:50', { gross_weight: 38.6, tare_weight: 1.6 }, 3],
  ]
  for (const [index, [planned, entry, product]] of morning.entries()) {
    // Nobody has worked yet at a time that still lies ahead.
    const latest = minutesFromNow(25 * (index + 1 - morning.length))
    const reached = latest.startsWith(day) ? latest.slice(11, 16) : '00:00'
    work(day, planned < reached ? planned : reached, entry, product)
  }

  seedCollections(db, worker, months, { lathe, garden, packing, school })
  seedPastFactory(db, worker, months[0]!)
  seedOwnBook(db, worker, months)
  seedDesk(db, worker, months)
}

const REST = { work_content: '调休', note: '' }

export const workerFields: Partial<AccountFields> = {
  salary_type: 'piece',
  daily_salary: 300,
  hourly_rate: 28,
  work_type: '钻床、车床',
  skill_tags: ['钻床', '打磨'],
}
