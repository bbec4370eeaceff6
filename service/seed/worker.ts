import type { Account, AccountFields } from '../accounts'
import { addDays, daysOfMonth, lastMonths, minutesFromNow, today } from '../clock'
import type { Database } from '../database'
import { addLeave } from '../routes/attendance'
import { seedCollections } from './collections'
import { seedDesk } from './desk'
import { type Diary, type Entry, openDiary } from './diary'
import { seedOwnBook } from './ownBook'
import { seedPastFactory } from './pastFactory'
import { seedSupplierBook } from './supplierBook'

/** The number of months in the worker's own ledger. Before, he worked in a factory. */
const MONTHS = 16

/** Pay terms and skills in the account of the demonstration's independent worker. */
export const workerFields: Partial<AccountFields> = {
  salary_type: 'piece',
  daily_salary: 300,
  hourly_rate: 28,
  work_type: '钻床、车床',
  skill_tags: ['钻床', '打磨'],
}

/**
 * Adds an independent pieceworker's records, ledger, deliveries and messages of more than a year, up to this
 * morning, and before that his time in a factory.
 */
export function seedWorker(db: Database, worker: Account) {
  const months = lastMonths(MONTHS)
  const diary = openDiary(db, worker)
  seedDays(diary, months)
  seedRecycleBin(diary)
  seedMorning(diary)
  seedCollections(db, worker, months, diary.places)
  seedPastFactory(db, worker, months[0]!)
  seedOwnBook(db, worker, months)
  seedSupplierBook(db, worker)
  seedDesk(db, worker, months)
}

function seedDays(diary: Diary, months: string[]) {
  const { db, own, between, work } = diary
  // In one month, he had a monthly salary and only marked his attendance.
  const salaried = months.at(-5)!
  db.insert('wage_paid', { ...own, month: salaried })
  db.insert('work_month', {
    ...own,
    salary_month: salaried,
    monthly_salary_cents: 680000,
    full_attendance_days: 26,
  })
  const takeOff = (work_date: string, type: string, reason = '') =>
    addLeave(db, { ...own, work_date, type, reason, work_time: undefined, shift: undefined })
  for (const work_date of months.flatMap(daysOfMonth)) {
    if (work_date >= today()) break
    const [weekday, luck] = [new Date(`${work_date}T00:00:00`).getDay(), between(1, 100)]
    if (weekday === 0) continue
    if (luck === 1) takeOff(work_date, '调休')
    else if (luck <= 3) takeOff(work_date, '事假', '家里有事')
    else if (work_date.startsWith(salaried))
      db.insert('work_day', { ...own, work_date, status: 'work', note: '' })
    else if (weekday === 6 && luck <= 60) workOutside(diary, work_date, luck)
    else workAtTheMachine(diary, work_date, luck)
  }
  const mistake = { record_type: 'penalty', amount_cents: 2000, note: '图纸看错，返工两件' }
  work(addDays(today(), -9), '18:00', mistake)
}

/** Saturdays are for building sites and one-day jobs. */
function workOutside({ work, places, siteOn }: Diary, day: string, luck: number) {
  const common = {
    settlement_mode: 'daily',
    work_content: '搬运装车',
    paid_on_workday: luck % 5 === 0 ? 1 : 0,
  }
  if (luck % 7 === 0)
    work(day, '17:30', { ...common, amount_cents: 26000, temporary_location: '幸福小区搬砖' })
  else
    work(day, '17:30', {
      ...common,
      input_mode: 'rate',
      day_work_ratio: luck <= 25 ? 0.5 : 1,
      place_id: luck % 3 ? siteOn(day) : places.lathe,
    })
}

function workAtTheMachine({ work, places, between }: Diary, day: string, luck: number) {
  work(day, '11:40', { quantity: between(68, 112) }, luck % 3)
  if (luck % 4 === 0) {
    const tare = between(12, 24) / 10
    const gross = Number((tare + between(240, 620) / 10).toFixed(1))
    work(day, '16:20', { gross_weight: gross, tare_weight: tare }, 3 + (luck % 2))
  } else work(day, '17:10', { quantity: between(46, 84) }, (luck + 1) % 3)
  if (luck > 82)
    work(day, '20:30', {
      record_type: 'overtime',
      amount_cents: between(6, 12) * 1000,
      place_id: places.lathe,
      note: '赶货加班',
    })
  if (luck % 17 === 0)
    work(day, '21:00', {
      settlement_mode: 'hourly',
      input_mode: 'rate',
      work_hours: between(4, 7) / 2,
      work_content: '夜间打包',
      place_id: places.packing,
    })
}

/** Records deleted as duplicates or mistakes. The oldest can't be restored any more. */
function seedRecycleBin({ db, work, places }: Diary) {
  const wrong: [daysAgo: number, entry: Entry, product?: number][] = [
    [20, { record_type: 'overtime', amount_cents: 8000, place_id: places.lathe }],
    [4, { settlement_mode: 'daily', amount_cents: 26000, temporary_location: '幸福小区搬砖' }],
    [1, { quantity: 64 }, 0],
  ]
  for (const [daysAgo, entry, product] of wrong) {
    const day = addDays(today(), -daysAgo)
    const { id } = work(day, '17:40', entry, product)
    db.change('work_record', id, { deleted_at: `${day} 19:05:00` })
  }
}

/** Records of today exist at any time of day, so that the first screens have something to show. */
function seedMorning({ work, places }: Diary) {
  const early = { record_type: 'overtime', amount_cents: 6000, place_id: places.lathe, note: '早到装夹具' }
  const morning: [time: string, entry: Entry, product?: number][] = [
    ['07:20', early],
    ['09:30', { quantity: 86 }, 0],
    ['11:20', { quantity: 42 }, 1],
    ['11:50', { gross_weight: 38.6, tare_weight: 1.6 }, 3],
  ]
  for (const [index, [planned, entry, product]] of morning.entries()) {
    // No record may be in the future.
    const latest = minutesFromNow(25 * (index + 1 - morning.length))
    const reached = latest.startsWith(today()) ? latest.slice(11, 16) : '00:00'
    work(today(), planned < reached ? planned : reached, entry, product)
  }
}
