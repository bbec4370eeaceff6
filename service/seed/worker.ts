import type { Account, AccountFields } from '../accounts'
import { addDays, minutesFromNow, now, today } from '../clock'
import type { Database } from '../database'
import type { MemoFields, NotificationFields } from '../routes/messages'
import type { WorkPaymentFields } from '../routes/payments'
import { priceEntry } from '../wages'
import type { BonusFields, WorkPlaceFields, WorkRecord, WorkRecordFields } from '../workBook'
import { steadyNumbers } from './steadyNumbers'

const PRODUCTS = [
  { product_name: '法兰盘钻孔', unit: '件', unit_price: 1.35, piece_rate_type: 'quantity' },
  { product_name: '轴套精车', unit: '件', unit_price: 2.6, piece_rate_type: 'quantity' },
  { product_name: '支架折弯', unit: '件', unit_price: 0.85, piece_rate_type: 'quantity' },
  { product_name: '铸件打磨', unit: 'kg', unit_price: 1.8, piece_rate_type: 'weight' },
  { product_name: '铜屑分拣', unit: 'kg', unit_price: 0.95, piece_rate_type: 'weight' },
]
const PLACES = [
  { kind: 'factory', name: '永兴机加工厂', address: '城东工业园 8 号', contact: '许师傅', rate: 32000 },
  { kind: 'project', name: '滨江花园二期', address: '滨江路 126 号', contact: '老赵', rate: 30000 },
  { kind: 'factory', name: '顺达包装厂', address: '南环路 55 号', contact: '王姐', rate: null },
] as const

/** Two months in the life of a piece worker, up to this morning. */
export function seedWorker(db: Database, worker: Account) {
  const own = { user_id: worker.id }
  const between = steadyNumbers(20270101)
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
  type Entry = Partial<Record<keyof WorkRecordFields, unknown>>

  function work(day: string, time: string, entry: Entry, product = -1) {
    const place = places.find(({ id }) => id === entry.place_id)
    const priced = priceEntry(entry, {
      product: products[product],
      placeDailyFen: place?.default_daily_rate_cents,
      ownHourlyFen: 2800,
    })
    db.insert('work_record', {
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

  for (let back = 61; back >= 1; back--) {
    const day = addDays(today(), -back)
    const weekday = new Date(`${day}T00:00:00`).getDay()
    const luck = between(1, 100)
    if (weekday === 0 || luck <= 4) continue
    if (weekday === 6 && luck <= 60) {
      const ratio = luck <= 20 ? 0.5 : 1
      const entry = {
        settlement_mode: 'daily',
        input_mode: 'rate',
        day_work_ratio: ratio,
        work_content: '搬运装车',
      }
      work(day, '17:30', {
        ...entry,
        place_id: places[luck % 2]!.id,
        paid_on_workday: luck % 5 === 0 ? 1 : 0,
      })
      continue
    }
    work(day, '11:40', { quantity: between(68, 112) }, luck % 3)
    if (luck % 4 === 0) weigh(day, '16:20', 3 + (luck % 2))
    else work(day, '17:10', { quantity: between(46, 84) }, (luck + 1) % 3)
    if (luck > 82)
      work(day, '20:30', {
        record_type: 'overtime',
        amount_cents: between(6, 12) * 1000,
        place_id: places[0]!.id,
        note: '赶货加班',
      })
    if (luck % 17 === 0)
      work(day, '21:00', {
        settlement_mode: 'hourly',
        input_mode: 'rate',
        work_hours: between(4, 7) / 2,
        work_content: '夜间打包',
        place_id: places[2]!.id,
      })
  }
  work(addDays(today(), -9), '18:00', {
    record_type: 'penalty',
    amount_cents: 2000,
    note: '图纸看错，返工两件',
  })

  const day = today()
  const early = {
    record_type: 'overtime',
    amount_cents: 6000,
    place_id: places[0]!.id,
    note: '早到装夹具',
  }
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

  const [year, month] = day.split('-').map(Number) as [number, number]
  db.insert<BonusFields>('bonus', {
    ...own,
    bonus_type: 'monthly',
    year,
    month,
    amount: 200,
    note: '上月质量奖',
  })
  settleLastMonth(db, worker, places[0]!.id)
  seedDesk(db, worker)
}

/** The first employer has paid for last month's day work; the others still owe. */
function settleLastMonth(db: Database, worker: Account, placeId: number) {
  const lastMonth = addDays(`${today().slice(0, 7)}-01`, -1).slice(0, 7)
  const owed = db
    .find<WorkRecordFields>('work_record', { user_id: worker.id, place_id: placeId })
    .filter((record: WorkRecord) => record.work_date.startsWith(lastMonth) && !record.paid_on_workday)
  if (!owed.length) return
  for (const record of owed)
    db.change<WorkRecordFields>('work_record', record.id, { paid_cents: record.amount_cents })
  db.insert<WorkPaymentFields>('work_payment', {
    user_id: worker.id,
    month: lastMonth,
    place_id: placeId,
    payment_date: today(),
    payment_time: now().slice(11),
    amount_cents: owed.reduce((total, record) => total + record.amount_cents, 0),
    method: 'wechat',
    note: '上月日工和加班',
    allocations: owed.map(({ id, amount_cents }) => ({ record_id: id, amount_cents, voided: false })),
    voided: false,
    void_reason: null,
  })
}

function seedDesk(db: Database, worker: Account) {
  const own = { user_id: worker.id }
  db.insert<MemoFields>('memo', {
    ...own,
    title: '找许师傅对账',
    content: '上个月的日工已经结了，加班费再核一遍。\n带上记工流水。',
    tags: '工资,对账',
    remind_at: minutesFromNow(10),
    is_done: 0,
  })
  db.insert<MemoFields>('memo', {
    ...own,
    title: null,
    content: '买一副新的防割手套',
    tags: '采购',
    remind_at: `${addDays(today(), 2)} 09:00:00`,
    is_done: 0,
  })
  db.insert<MemoFields>('memo', {
    ...own,
    title: '还工具',
    content: '把游标卡尺还给小陈',
    tags: null,
    remind_at: null,
    is_done: 1,
  })
  db.insert<NotificationFields>('notification', {
    ...own,
    type: 'system',
    title: '欢迎使用Kelvra记工',
    summary: '点「记工」就能记下今天的第一笔。',
    content: '点「记工」就能记下今天的第一笔。\n产品单价可以在「产品管理」里改，改价不影响已经记下的工资。',
    is_read: 1,
  })
  db.insert<NotificationFields>('notification', {
    ...own,
    type: 'payment',
    title: '还有工钱没收',
    summary: '滨江花园二期还有未结的日工，可以去「收款」登记。',
    content: '滨江花园二期还有未结的日工。\n钱到账后，在「收款」里选这个工地登记，未收金额会自动减少。',
    is_read: 0,
  })
}

export const workerFields: Partial<AccountFields> = {
  salary_type: 'piece',
  daily_salary: 300,
  hourly_rate: 28,
  skill_tags: ['钻床', '打磨'],
}
