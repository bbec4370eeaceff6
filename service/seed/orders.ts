/*
 * Adds work orders, shift handovers and ticket fields on top of output that already exists. Most
 * orders are plain rows, but two of them claim the latest records of a worker, so the output must
 * be stored and handed over first. Those records then carry the number of their order, and the
 * order's completed quantity is their sum. The tickets are a separate step that takes the same
 * list of output.
 */
import { addDays, daysOfMonth, monthOf, today } from '../clock'
import type { DispatchStatus } from '../../src/core/model/work/dispatch'
import type { Row } from '../database'
import { sum } from '../fields'
import type { OutputRecord } from '../routes/factory/base/output'
import { newTicket } from '../routes/factory/work/tickets'
import type { Chronicle } from './chronicle'
import type { SeededProduct } from './goods'
import type { Worker } from './people'

/** Shift handovers, and work orders in every state. The work for them is part of the given output. */
export function seedOrders(
  { db, add, days, at, isPast }: Chronicle,
  workers: Worker[],
  products: SeededProduct[],
  output: Row<OutputRecord>[],
) {
  // The due value counts days from today: 2 gives an urgent order, 3 a normal one. The creation
  // date is the sixth from the end of days, so the history must cover at least six days.
  const order = (
    product: SeededProduct,
    worker: Worker | undefined,
    target: number,
    status: DispatchStatus,
    due: number,
  ) =>
    add('dispatch_order', {
      product_id: product.id,
      product_name: product.name,
      unit: product.unit,
      target_quantity: target,
      completed_quantity: 0,
      shortfall_quantity: 0,
      unit_price: 0,
      deadline: addDays(today(), due),
      priority: due < 3 ? 'urgent' : 'normal',
      assignee_id: worker?.id ?? null,
      issuer_name: '周建国',
      remark: null,
      status,
      close_reason: null,
      completed_at: null,
      idempotency_key: '',
      created_at: at(days.at(-6)!, 510),
    })
  const [known, second, third] = workers
  order(products[0]!, undefined, 3000, 'pending', 5)
  order(products[3]!, undefined, 5000, 'pending', 2)
  order(products[4]!, known, 800, 'pending', 4)
  order(products[1]!, known, 2000, 'accepted', 6)
  order(products[5]!, second, 1200, 'accepted', 1)
  order(products[8]!, third, 400, 'cancelled', 3)
  // The orders of the other workers last until the end of the month.
  const rest = daysOfMonth(monthOf(today())).filter((day) => day > today()).length
  // The place starts again at 0 after the slice, so the fourth worker gets the first product. On
  // the last day of a month rest is 0, which makes these orders due today and urgent.
  for (const [place, worker] of workers.slice(3).entries()) {
    const product = products[place % products.length]!
    order(product, worker, product.daily * 22, 'accepted', rest)
  }

  /** Assigns the worker's latest output of a product to a new order. */
  const startOrder = (worker: Worker, rest: number) => {
    // One unit only, since pieces and other units can't be added up. Without such output there is
    // no last record, no product is found, and no order is made.
    const own = output.filter(({ user_id, unit }) => user_id === worker.id && unit === '个')
    const product = products.find(({ id }) => id === own.at(-1)?.product_id)
    if (!product) return
    // At least one record is left here, because the product was taken from the last of the
    // worker's own records.
    const done = own.filter(({ product_id }) => product_id === product.id).slice(-3)
    // With 900 done and a rest of 600 the target is 1500 and the order is in progress. With a rest
    // of 0 the target equals the completed quantity and the order is completed.
    const completed_quantity = sum(done, ({ quantity }) => quantity)
    const status = rest ? 'in_progress' : 'completed'
    const { id } = order(product, worker, completed_quantity + rest, status, 2)
    db.change('dispatch_order', id, {
      completed_quantity,
      completed_at: rest ? null : done.at(-1)!.created_at,
    })
    // The link goes both ways: the order holds the sum, and each record names the order and its
    // own share.
    for (const record of done)
      db.change('output', record.id, { dispatch_order_id: id, order_quantity: record.quantity })
  }
  startOrder(known!, 600)
  startOrder(second!, 0)

  for (const [place, day] of days.slice(-5).entries())
    for (const [shift, minutes] of [
      ['白班', 1080],
      ['夜班', 1320],
    ] as const)
      if (isPast(day, minutes)) {
        const worker = workers[place % workers.length]!
        add('shift_handover', {
          worker_id: worker.id,
          worker_name: worker.nickname,
          shift,
          handover_date: day,
          last_shift_output: 5200 + place * 130,
          current_shift_output: 5480 + place * 90,
          machine_status: place === 2 ? '3 号冲床有异响，已报修' : '正常',
          notes: '',
          created_at: at(day, minutes),
        })
      }
}

/** Printable tickets for the output of the three days before today. Yesterday's aren't printed yet. */
export function seedTickets({ db }: Chronicle, output: Row<OutputRecord>[]) {
  const yesterday = addDays(today(), -1)
  // The row is read by its id, so that newTicket sees what is stored now, including changes made
  // since the list was built. The printed status is spread last because it must win over the one
  // from newTicket.
  for (const { id, work_date } of output)
    if (work_date >= addDays(today(), -3) && work_date < today())
      db.change('output', id, {
        ...newTicket(db.get('output', id)!),
        ...(work_date < yesterday && { ticket_status: 'printed' }),
      })
}
