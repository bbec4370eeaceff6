/*
 * Answers requests about a factory's daily work: dispatch orders, quality checks, equipment,
 * contracts, shift handovers and scanned labels. An order starts as pending, is accepted by a
 * worker, gathers quantity through one or more completions and ends as completed; one addressed to
 * a single person can also be rejected. Simple records go through resource, whose check functions
 * settle the fields before storing and whose view functions work out values such as the pass rate,
 * the present worth of a machine or an expired contract when a row is shown. Names of products and
 * people are copied into many of the rows.
 */
import type { Api, Ask } from '../api'
import { now, today } from '../clock'
import type { Fields, Row } from '../database'
import { dayAsked, number, pick, sum, text, tidy } from '../fields'
import { refuse } from '../refusal'
import { paged, resource } from '../resource'
import { memberOf, membersOf } from './factoryMembers'
import { book } from './factoryOutput'
import type { Product } from './factoryPrices'
import { audit, byId, figures, needBoss, notNegative, own, ownRows, positive } from './factoryShared'
import { later } from './later'

/**
 * assignee_id null means that the order is open to anybody until somebody accepts it.
 */
interface Order extends Fields {
  product_id: number
  target_quantity: number
  completed_quantity: number
  unit_price: number
  assignee_id: number | null
  status: string
}
/**
 * The states in which an order can still be replanned or settled; 'completed' and 'rejected' are
 * final for both.
 */
const OPEN = ['pending', 'accepted', 'in_progress']

function answerDispatch(api: Api) {
  const path = '/factory/dispatch-orders'
  // The status query may list several states, as in 'pending,accepted'; leaving it out or sending
  // 'all' shows every state. map makes a new array, so the reverse does not disturb the caller's
  // list.
  const shown = (ask: Ask, orders: Row<Order>[]) => {
    const { page, pageSize = '20', status } = ask.query
    const wanted = status && status !== 'all' ? status.split(',') : undefined
    const people = byId(membersOf(ask))
    const rows = orders
      .filter((order) => !wanted || wanted.includes(order.status))
      .map((order) => ({ ...order, assignee_name: people.get(order.assignee_id ?? 0)?.nickname ?? null }))
    return paged(rows.reverse(), { page, pageSize })
  }
  // Shows the worker's own orders in any state, plus those that nobody has taken yet.
  api.get(`${path}/my`, (ask) =>
    shown(
      ask,
      ownRows<Order>(ask, 'dispatch_order').filter(
        ({ assignee_id, status }) => assignee_id === ask.user.id || (!assignee_id && status === 'pending'),
      ),
    ),
  )
  api.get(`${path}/gantt`, later('排产图'))
  api.get(path, (ask) => {
    ask.demand('production.report.view')
    return shown(ask, ownRows<Order>(ask, 'dispatch_order'))
  })
  api.post(path, (ask) => {
    needBoss(ask)
    const { body } = ask
    const product = own<Product>(ask, 'product', body.product_id, '请选择产品')
    // Name and unit are copied from the product and the price comes from the request, so the order
    // keeps its terms when the product changes later.
    return ask.db.insert('dispatch_order', {
      factory_id: ask.factoryId,
      product_id: product.id,
      product_name: product.name,
      unit: product.unit,
      target_quantity: positive(body.target_quantity, '请填写计划数量'),
      completed_quantity: 0,
      shortfall_quantity: 0,
      unit_price: notNegative(body.unit_price, '请填写有效单价'),
      deadline: text(body.deadline) || null,
      priority: text(body.priority) || 'normal',
      assignee_id: body.assignee_id ? memberOf(ask, body.assignee_id).id : null,
      issuer_name: ask.user.nickname,
      remark: text(body.remark) || null,
      status: 'pending',
    })
  })

  // Fetches an order the asker may act on: his own or an unassigned one, in one of the given
  // states. Ownership is tested before the state, so someone else's order is refused with 403
  // whatever state it is in.
  const mine = (ask: Ask, ...states: string[]) => {
    const order = own<Order>(ask, 'dispatch_order', ask.id, '工单不存在')
    if (order.assignee_id && order.assignee_id !== ask.user.id) refuse('这不是您的工单', 403)
    return states.includes(order.status) ? order : refuse('工单状态已变化，请刷新后重试')
  }
  const change = (ask: Ask, id: number, fields: Partial<Order>) =>
    ask.db.change<Order>('dispatch_order', id, fields)
  // Accepting also sets the assignee, which turns an open order into a personal one; a second
  // worker who tries is then stopped by mine.
  api.post(`${path}/:id/accept`, (ask) =>
    change(ask, mine(ask, 'pending').id, { status: 'accepted', assignee_id: ask.user.id }),
  )
  api.post(`${path}/:id/reject`, (ask) => {
    const order = mine(ask, 'pending')
    // An order for anybody stays open for the others.
    return order.assignee_id ? change(ask, order.id, { status: 'rejected' }) : order
  })
  api.post(`${path}/:id/complete`, (ask) => {
    // A pending order has to be accepted before any work is reported on it.
    const order = mine(ask, 'accepted', 'in_progress')
    const quantity = positive(ask.body.quantity, '请填写有效数量')
    const product = own<Product>(ask, 'product', order.product_id, '产品不存在或已停用')
    // The output is booked at the price of the order, not the product's own. It runs before the
    // order changes, so a refusal while booking leaves the order's total as it was.
    book(ask, ask.user, product, { quantity, dispatch_order_id: order.id }, order.unit_price)
    const completed_quantity = tidy(order.completed_quantity + quantity)
    // With a target of 100 and 60 done, reporting 30 gives 90 and the order stays in progress;
    // reporting 50 gives 110 and completes it. Going over the target is allowed.
    const done = completed_quantity >= order.target_quantity
    return change(ask, order.id, {
      completed_quantity,
      status: done ? 'completed' : 'in_progress',
      ...(done ? { completed_at: now() } : {}),
    })
  })
  // Ends an order early. It counts as completed, and the missing part is kept as the shortfall:
  // target 100 with 70 done leaves 30. The lower bound of 0 keeps an overfilled order from showing
  // a negative one.
  const close = (ask: Ask, order: Row<Order>, reason: string) =>
    change(ask, order.id, {
      status: 'completed',
      close_reason: reason,
      completed_at: now(),
      shortfall_quantity: Math.max(0, order.target_quantity - order.completed_quantity),
    })
  api.put(`${path}/:id/plan`, (ask) => {
    needBoss(ask)
    const order = own<Order>(ask, 'dispatch_order', ask.id, '工单不存在')
    if (!OPEN.includes(order.status)) refuse('工单已结束')
    const target_quantity = positive(ask.body.target_quantity, '请填写计划数量')
    // The plan may shrink to what is already done but not below it, so the finished quantity never
    // exceeds a plan set here.
    if (target_quantity < order.completed_quantity) refuse('计划数量不能少于已完成数量')
    audit(ask, '派工', `工单 ${order.id} 计划改为 ${target_quantity}：${text(ask.body.reason)}`)
    return change(ask, order.id, { target_quantity })
  })
  api.post(`${path}/:id/short-close`, (ask) => {
    needBoss(ask)
    const order = own<Order>(ask, 'dispatch_order', ask.id, '工单不存在')
    // Pending orders are not accepted here, since nobody has begun them; settling closes those as
    // well.
    if (!['accepted', 'in_progress'].includes(order.status)) refuse('工单不在进行中')
    return close(ask, order, text(ask.body.reason))
  })
  api.post(`${path}/settle`, (ask) => {
    needBoss(ask)
    // The list is fixed before the closing starts, so the count in the answer is the number of
    // orders closed. All of them get the same reason.
    const open = ownRows<Order>(ask, 'dispatch_order').filter(({ status }) => OPEN.includes(status))
    for (const order of open) close(ask, order, text(ask.body.reason))
    return { message: `已结清 ${open.length} 张工单`, count: open.length }
  })
}

function answerQuality(api: Api) {
  // The rate is a percentage with one decimal: 47 of 48 gives 979 after rounding, then 97.9. It is
  // null while no passed quantity is known or the total is 0, which also avoids dividing by zero.
  const withPassRate = (row: Row) => {
    const total = Number(row.total_qty)
    const passed = row.pass_qty == null ? undefined : Number(row.pass_qty)
    return {
      ...row,
      pass_rate: passed === undefined || !total ? null : Math.round((passed / total) * 1000) / 10,
    }
  }
  api.get('/quality/checks/:id', (ask) => {
    ask.demand('quality.read')
    const check = own(ask, 'quality_check', ask.id)
    return { check: withPassRate(check), defects: ownRows(ask, 'quality_defect', { check_id: check.id }) }
  })
  resource(api, '/quality/checks', 'quality_check', {
    read: ['quality.read'],
    write: ['quality.check.create', 'quality.result.submit'],
    filters: ['check_type', 'result'],
    searched: ['product_name', 'batch_no'],
    defaults: { check_type: 'in_process', result: 'pending' },
    view: () => withPassRate,
    check(fields, ask, before) {
      const product = own<Product>(ask, 'product', fields.product_id, '请选择产品')
      const total_qty = positive(fields.total_qty, '请填写检验数量')
      const found = figures(fields, 'pass_qty', 'defect_qty')
      // Passed and defective may add up to less than the total, but not to more.
      if (sum(Object.values(found), Number) > total_qty) refuse('合格与不合格之和超过检验数量')
      const serial = String(ownRows(ask, 'quality_check').length + 1).padStart(4, '0')
      // An edit keeps the batch number given at creation; only a new check gets one with today's
      // date.
      const batch_no = before?.batch_no ?? `QC${today().replaceAll('-', '')}-${serial}`
      // The later entries override what the request sent, so the product name comes from the
      // product itself.
      return { ...fields, ...found, product_name: product.name, total_qty, batch_no }
    },
  })
}

function answerEquipment(api: Api) {
  const path = '/factory/equipment'
  // One set of rights covers both reading and writing in the routes below.
  const read = ['factory.settings', 'equipment']
  api.get(`${path}/fault-tickets`, (ask) => {
    ask.demand(...read)
    const { status = 'all' } = ask.query
    return paged(
      ownRows(ask, 'fault_ticket')
        .filter((ticket) => status === 'all' || ticket.status === status)
        .reverse(),
      ask.query,
    )
  })
  api.put(`${path}/fault-tickets/:id/status`, (ask) => {
    ask.demand(...read)
    const status = text(ask.body.status) || refuse('请选择状态')
    return ask.db.change('fault_ticket', own(ask, 'fault_ticket', ask.id).id, { status })
  })
  api.get(`${path}/:id/maintenance`, (ask) => {
    ask.demand(...read)
    // Looking the machine up through own first means that an id which is not the factory's gets no
    // maintenance list.
    const rows = ownRows(ask, 'maintenance', { equipment_id: own(ask, 'equipment', ask.id).id })
    return paged(rows.reverse(), ask.query)
  })
  api.post(`${path}/:id/maintenance`, (ask) => {
    ask.demand(...read)
    return ask.db.insert('maintenance', {
      factory_id: ask.factoryId,
      equipment_id: own(ask, 'equipment', ask.id).id,
      fault_desc: text(ask.body.fault_desc) || refuse('请填写故障描述'),
      maintainer: text(ask.body.maintainer),
      cost: notNegative(ask.body.cost),
      result: text(ask.body.result),
      maintain_date: text(ask.body.maintain_date) || null,
    })
  })
  resource(api, path, 'equipment', {
    read,
    required: { name: '请输入设备名称' },
    searched: ['name', 'model', 'serial_no'],
    defaults: {
      status: '正常',
      purchase_price: 0,
      salvage_value: 0,
      depreciation_years: 5,
      maintain_cycle_days: 90,
    },
    check: (fields) => ({
      ...fields,
      ...figures(fields, 'purchase_price', 'salvage_value', 'depreciation_years', 'maintain_cycle_days'),
    }),
    // Works out the present worth by even yearly wear. A price of 10000 with 1000 left at the end
    // of 5 years loses 3600 in 2 years and shows 6400; it never falls below the 1000.
    view: () => (row) => {
      const price = number(row.purchase_price) || 0
      const rest = number(row.salvage_value) || 0
      const bought = Date.parse(String(row.purchase_date))
      // A missing or unreadable purchase date counts as no age, so the full price is shown; a date
      // in the future does the same.
      const years = Number.isNaN(bought) ? 0 : Math.max(0, (Date.now() - bought) / 31_557_600_000)
      // A lifetime of 0 or none is taken as 5 years, which also prevents a division by zero.
      const worn = ((price - rest) * years) / (number(row.depreciation_years) || 5)
      // Maintenance due today is not overdue yet; it becomes so the day after. Without a next date
      // it is never overdue.
      return {
        ...row,
        current_value: Math.round(Math.max(rest, price - worn) * 100) / 100,
        maintain_overdue: Boolean(row.next_maintain_date) && String(row.next_maintain_date) < today(),
      }
    },
  })
}

function answerPapers(api: Api) {
  // Expiry is worked out on reading, not stored. The end date itself is still active, a contract
  // without one does not expire, and a terminated one keeps its status.
  const standing = (row: Row) =>
    row.status === 'active' && row.end_date && String(row.end_date) < today()
      ? { ...row, status: 'expired' }
      : row
  api.get('/factory/contracts', (ask) => {
    needBoss(ask)
    const { status = 'all', keyword = '' } = ask.query
    // standing runs before the status filter, so asking for 'expired' finds contracts stored as
    // active, and asking for 'active' leaves them out.
    const rows = ownRows(ask, 'contract')
      .map(standing)
      .filter((row) => status === 'all' || !status || row.status === status)
      .filter((row) => String(row.worker_name).includes(keyword.trim()))
    // page is set after the spread, so this number wins over any page that paged returns.
    return {
      ...paged(rows.reverse(), ask.query, 20),
      page: Number(ask.query.page) || 1,
    }
  })
  api.put('/factory/contracts/:id/terminate', (ask) => {
    needBoss(ask)
    return ask.db.change('contract', own(ask, 'contract', ask.id).id, {
      status: 'terminated',
      terminated_at: now(),
    })
  })
  resource(api, '/factory/contracts', 'contract', {
    read: ['contract'],
    required: { worker_id: '请选择员工', contract_type: '请选择合同类型', start_date: '请选择开始日期' },
    defaults: { status: 'active', end_date: '', remark: '' },
    view: () => standing,
    check(fields, ask) {
      const worker = memberOf(ask, fields.worker_id)
      const [start_date, end_date] = [dayAsked(fields.start_date), dayAsked(fields.end_date, '')]
      if (end_date && end_date < start_date) refuse('结束日期不能早于开始日期')
      // Name and phone come from the worker's account and override whatever the request sent.
      return { ...fields, start_date, end_date, worker_name: worker.nickname, worker_phone: worker.phone }
    },
  })

  api.get('/factory/shift-handovers/today', (ask) => {
    const rows = ownRows(ask, 'shift_handover', { handover_date: today() })
    // Shifts are listed in the order they first appear today; three handovers, two of one shift
    // and one of another, give a total of 3 and counts of 2 and 1.
    const shifts = [...new Set(rows.map(({ shift }) => shift))]
    return {
      totalCount: rows.length,
      shiftStats: shifts.map((shift) => ({ shift, count: rows.filter((row) => row.shift === shift).length })),
    }
  })
  resource(api, '/factory/shift-handovers', 'shift_handover', {
    required: { shift: '请选择班次', handover_date: '请选择日期' },
    searched: ['worker_name'],
    defaults: { last_shift_output: 0, current_shift_output: 0 },
    check: (fields, ask, before) => {
      // Only the writer may edit a handover, and the boss is no exception.
      if (before && before.worker_id !== ask.user.id) refuse('只能修改自己的交接记录', 403)
      // The writer is taken from the session's user after the spread, so a request cannot file a
      // handover under another person's name.
      return {
        ...fields,
        worker_id: ask.user.id,
        worker_name: ask.user.nickname,
        ...figures(fields, 'last_shift_output', 'current_shift_output'),
      }
    },
    beforeDelete: (row, ask) => {
      // Deleting is looser than editing: the boss may also remove what others wrote.
      if (row.worker_id !== ask.user.id) needBoss(ask)
    },
  })
}

export function answerWork(api: Api) {
  api.post('/factory/scan-code/resolve', (ask) => {
    // The whole text has to fit: 'TLX:P:5' means product 5 and 'TLX:W:12' means order 12. The
    // pattern admits only these two letters, so whatever is not P below is an order.
    const [, kind, id] = /^TLX:([WP]):(\d+)$/.exec(text(ask.body.code)) ?? refuse('无法识别这个二维码')
    if (kind === 'P') {
      const product = own<Product>(ask, 'product', id, '产品不存在或已停用')
      return { code_type: 'product', product, hint: `报工：${product.name}` }
    }
    const order = own<Order>(ask, 'dispatch_order', id, '工单不存在')
    // What the order pays is told to whoever works on it, not to everybody who holds its label.
    return {
      code_type: 'dispatch_order',
      order: pick(order, 'id', 'status'),
      hint: `工单：${String(order.product_name)}`,
    }
  })
  answerDispatch(api)
  answerQuality(api)
  answerEquipment(api)
  answerPapers(api)
  api.get('/factory/progress/dashboard', later('产量看板'))
  api.get('/factory/reconcile', later('核验中心'))
  api.get('/factory/reports/cash-flow-forecast', later('现金流预测'))
  api.get('/factory/staff/pay-equity', later('同工不同酬分析'))
  api.post('/vision/work-report-hint', later('拍照识别报工'))
}
