import { type Account, type AccountFields, type FactoryRole, NEW_ACCOUNT } from '../accounts'
import { addDays, today } from '../clock'
import type { Database, Fields, Row } from '../database'
import { fenOf, sum } from '../fields'
import type { OutputRecord } from '../routes/factoryOutput'
import { NEW_PRODUCT } from '../routes/factoryProducts'
import { timesPrice, yuanOf } from '../routes/factoryShared'
import { dueDate } from '../routes/factoryTrade'
import { steadyNumbers } from './steadyNumbers'

const TEAMS = [
  { name: '冲压车间', icon: '🏭', icon_color: 'c-blue', teams: ['冲压一组', '冲压二组'] },
  { name: '装配车间', icon: '🔧', icon_color: 'c-green', teams: ['装配组', '包装组'] },
]
const WORKERS =
  '李桂兰 王大勇 刘春梅 赵铁柱 黄丽萍 徐建军 朱红霞 胡金水 高小燕 罗志明 梁秋菊 宋国强 唐美玲 韩东升 冯翠花 曹永福 彭小兵 曾玉珍'.split(
    ' ',
  )

/** Name, specification, unit, category, yuan a piece, pieces a day, sales price, and what goes into one. */
const PRODUCTS: [string, string, string, string, number, number, number, Record<string, number>][] = [
  ['不锈钢合页', '4寸', '个', '合页', 0.32, 620, 3.2, { 不锈钢板: 0.11, 铆钉: 2 }],
  ['不锈钢合页', '5寸', '个', '合页', 0.38, 540, 4.1, { 不锈钢板: 0.16, 铆钉: 2 }],
  ['加厚角码', '30×30', '个', '角码', 0.12, 1500, 0.9, { 冷轧钢板: 0.03 }],
  ['加厚角码', '50×50', '个', '角码', 0.16, 1200, 1.4, { 冷轧钢板: 0.06 }],
  ['磁吸门吸', '免打孔', '个', '门配件', 0.85, 230, 9.5, { 不锈钢板: 0.14, 磁铁: 1, 塑料胶塞: 2 }],
  ['防盗插销', '6寸', '个', '门配件', 0.55, 360, 5.6, { 冷轧钢板: 0.12 }],
  ['三节抽屉滑轨', '40cm', '套', '滑轨', 1.6, 120, 16.8, { 冷轧钢板: 0.62, 铆钉: 8 }],
  ['铝合金拉手', '128孔距', '个', '拉手', 0.42, 460, 4.5, { 铝合金型材: 0.05 }],
  ['五连挂衣钩', '拉丝', '个', '挂件', 0.95, 200, 11.2, { 不锈钢板: 0.24, 塑料胶塞: 4 }],
  ['法兰底座', '25管', '个', '管配件', 0.36, 520, 3.4, { 冷轧钢板: 0.09 }],
  ['自攻螺丝', 'M4×16', '千克', '紧固件', 0.75, 260, 12.5, { 冷轧钢板: 1.02 }],
  ['螺丝配件包', '合页用', '包', '紧固件', 0.09, 1900, 0.8, { 冷轧钢板: 0.02, 自封袋: 1 }],
]
/** Some hundred pieces of anything fill a carton. */
const PACKING = { 五层纸箱: 0.005 }

/** Name, specification, unit, category, reference price, alert line, stock. */
const MATERIALS: [string, string, string, string, number, number, number][] = [
  ['冷轧钢板', '1.2mm', '千克', '钢材', 5.2, 4000, 26000],
  ['不锈钢板', '201 1.0mm', '千克', '钢材', 9.8, 2000, 15000],
  ['铝合金型材', '6063', '千克', '铝材', 21.5, 300, 1450],
  ['铆钉', 'φ4×8', '个', '紧固件', 0.03, 20000, 12600],
  ['磁铁', '圆 18mm', '个', '配件', 0.45, 3000, 9400],
  ['塑料胶塞', '白色', '个', '配件', 0.02, 10000, 42000],
  ['自封袋', '10×15cm', '个', '包材', 0.04, 15000, 8200],
  ['五层纸箱', '40×30×30', '个', '包材', 3.1, 400, 1350],
]

const TIERS: [string, number, number][] = [
  ['学徒', 0.9, 150],
  ['普工', 1, 190],
  ['熟练工', 1.12, 230],
  ['大师傅', 1.25, 280],
]
const CUSTOMERS = ['佳和门业', '东升家具厂', '美居五金批发', '永昌木门', '锦绣衣柜定制']
const SUPPLIERS = ['鑫源钢材', '粤海不锈钢', '顺达包装', '恒力紧固件']

/** The demonstration factory: two months of work that ends today. */
export function seedFactory(db: Database, factoryId: number, staff: Account[], password: string) {
  const between = steadyNumbers(2027)
  const now = new Date()
  const minute = now.getHours() * 60 + now.getMinutes()
  const lastMonth = addDays(`${today().slice(0, 7)}-01`, -1).slice(0, 7)
  const start = [`${lastMonth}-01`, addDays(today(), -60)].sort()[0]!
  const days: string[] = []
  for (let day = start; day <= today(); day = addDays(day, 1))
    if (new Date(`${day}T12:00:00`).getDay() !== 0 || day === today()) days.push(day)
  const first = `${days[0]} 08:00:00`
  const at = (day: string, minutes: number) =>
    `${day} ${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}:00`
  /** Nothing has happened yet that lies later today. */
  const past = (day: string, minutes: number) => day < today() || minutes <= minute
  /** Some work of today is there at any hour, so that the first screens have something to show. */
  const byNow = (day: string, minutes: number) => (past(day, minutes) ? minutes : minute)
  const keep = <T extends Fields>(kind: string, fields: T): Row<T> =>
    db.insert(kind, { factory_id: factoryId, created_at: first, ...fields })

  db.change('factory', factoryId, {
    industry: '五金加工',
    scale: '10-50人',
    address: '佛山市顺德区乐从镇工业大道 18 号',
    phone: '0757-28330000',
    contact_person: '周建国',
  })
  keep('config', {
    revision: 1,
    values: {
      production_mode: 'active',
      dispatch_enabled: '0',
      attendance_enabled: '1',
      quality_enabled: '1',
      salary_piece: '1',
      salary_monthly: '1',
      salary_role_diff: '1',
      bom_enabled: '1',
      borrowing_enabled: '1',
      supplier_enabled: '1',
      account_period: '1',
      inventory_multi_warehouse: '1',
      backfill_enabled: '0',
    },
  })

  const teams = TEAMS.flatMap(({ teams: names, ...workshop }) => {
    const group = { leader_id: null, default_role_id: null, scope_enabled: 0, product_ids: [] }
    const { id } = keep('group', { ...group, ...workshop, parent_id: null })
    return names.map((name) => keep('group', { ...group, ...workshop, name, icon: '🔨', parent_id: id }))
  })
  const tiers = TIERS.map(([tier_name, factor, daily_wage]) => ({
    factor,
    ...keep('tier', { tier_name, daily_wage, piece_rate: factor, effective_date: days[0], status: 'active' }),
  }))

  const byRole = (role: FactoryRole) => staff.find(({ factory_role }) => factory_role === role)!
  const workers = [
    byRole('worker'),
    ...WORKERS.map((name, index) =>
      db.insert<AccountFields & { created_at: string }>('account', {
        ...NEW_ACCOUNT,
        created_at: first,
        username: name,
        nickname: name,
        phone: `139000001${String(index + 10)}`,
        password,
        factory_id: factoryId,
        factory_role: 'worker',
        share_code: `KVRF${10 + index}`,
      }),
    ),
  ].map((worker, index) => ({
    tier: tiers[[2, 1, 1, 3, 0, 2][index % 6]!]!,
    team: teams[index % teams.length]!,
    ...db.change<AccountFields>('account', worker.id, {
      group_id: teams[index % teams.length]!.id,
      joined_at: first,
      can_retro_record: index === 0,
    }),
  }))
  for (const { id, tier } of workers)
    keep('tier_binding', { user_id: id, tier_id: tier.id, effective_date: days[0], expired_at: null })
  const salaries = {
    boss: null,
    manager: 8500,
    finance: 7200,
    inspector: 6000,
    warehouse: 5600,
    director: 11000,
  }
  for (const { id, factory_role } of staff)
    if (factory_role !== 'worker')
      db.change<AccountFields>('account', id, {
        salary_type: 'monthly',
        monthly_salary: salaries[factory_role as keyof typeof salaries],
        joined_at: first,
      })

  const warehouse = (name: string, type: string) =>
    keep('warehouse', { name, type, address: '厂区一楼', status: 'active' })
  const raw = warehouse('原材料仓', 'material')
  const goods = warehouse('成品仓', 'product')
  const packing = warehouse('包材仓', 'pack')
  db.change<AccountFields>('account', byRole('warehouse').id, {
    permissions: [raw, goods, packing].map(({ id }) => ({
      key: 'warehouse.read',
      scope_type: 'warehouse',
      scope_id: id,
    })),
  })

  const steel = keep('material', { name: '钢材', category: '钢材', unit: '', is_group: 1, status: 'active' })
  const materials = MATERIALS.map(([name, spec, unit, category, price, safety_stock, stock]) => ({
    stock,
    warehouse: category === '包材' ? packing : raw,
    ...keep('material', {
      name,
      spec,
      unit,
      category,
      reference_price: price,
      reference_price_cents: Math.round(price * 100),
      safety_stock,
      parent_id: category === '钢材' ? steel.id : null,
      is_group: 0,
      status: 'active',
    }),
  }))
  for (const name of new Set(PRODUCTS.map(([, , , category]) => category))) keep('product_category', { name })
  const products = PRODUCTS.map(([name, specification, unit, category, unit_price, daily, price, parts]) => {
    const product = keep('product', {
      ...NEW_PRODUCT,
      name: `${name} ${specification}`,
      specification,
      unit,
      category,
      unit_price,
      price_mode: unit === '千克' ? 'per_weight' : 'per_piece',
      default_warehouse_id: goods.id,
      defective_settle_pct: 50,
    })
    for (const tier of tiers)
      keep('tier_price', {
        product_id: product.id,
        process_step_id: null,
        tier_id: tier.id,
        unit_price: Math.round(unit_price * tier.factor * 1000) / 1000,
        rate_unit_id: null,
      })
    const recipe = new Map<number, number>()
    for (const [material, quantity] of Object.entries({ ...parts, ...PACKING })) {
      const { id, unit: of } = materials.find(({ name: each }) => each === material)!
      recipe.set(id, quantity)
      const item = { product_id: product.id, material_id: id, material_type: 'material', quantity, unit: of }
      keep('bom_item', item)
    }
    return { ...product, daily, price, recipe }
  })
  teams.forEach((team, index) => {
    const own = products.filter((_, place) => place % teams.length === index || place % 3 === index % 3)
    db.change('group', team.id, {
      product_ids: own.map(({ id }) => id),
      leader_id: workers.find(({ group_id }) => group_id === team.id)!.id,
    })
  })

  const output: OutputRecord[] = []
  const attendance = new Map<string, number>()
  for (const day of days)
    for (const [place, worker] of workers.entries()) {
      if (between(1, 30) === 1) continue
      const late = between(1, 25) === 1 ? between(6, 25) : 0
      const arrival = byNow(day, 480 + (late || -between(1, 15)))
      keep('attendance', {
        user_id: worker.id,
        username: worker.nickname,
        punch_date: day,
        punch_in: at(day, arrival).slice(11),
        punch_out: past(day, 1080) ? at(day, 1050 + between(0, 30)).slice(11) : null,
        status: late ? 'late' : 'normal',
        late_minutes: late,
        early_minutes: 0,
        fine_amount: 0,
        created_at: at(day, arrival),
      })
      attendance.set(
        `${worker.id}${day.slice(0, 7)}`,
        (attendance.get(`${worker.id}${day.slice(0, 7)}`) ?? 0) + 1,
      )
      for (const [half, minutes] of [byNow(day, 690 + between(0, 25)), 1020 + between(0, 25)].entries()) {
        if (!past(day, minutes)) continue
        // What is made today counts in one unit, so that the day has one total.
        const made = day === today() ? products.filter(({ unit }) => unit === '个') : products
        const product = made[(place + half * 4 + between(0, 1) * 4) % made.length]!
        const quantity = Math.round((product.daily * between(42, 58)) / 100)
        const unit_price = Math.round(product.unit_price * worker.tier.factor * 1000) / 1000
        const defective = between(1, 60) === 1
        const record = {
          user_id: worker.id,
          user_name: worker.nickname,
          group_id: worker.group_id,
          product_id: product.id,
          product_name: product.name,
          quantity,
          unit: product.unit,
          unit_price,
          amount: timesPrice(quantity, unit_price, defective ? 50 : 100),
          work_date: day,
          work_time: at(day, minutes).slice(0, 16).replace(' ', 'T'),
          is_retroactive: 0,
          quality: defective ? 'defective' : 'good',
          privacy: 0,
          created_at: at(day, minutes),
        }
        output.push(keep('output', record))
      }
    }

  for (const { id, nickname, phone, team, tier } of workers) {
    const month = output.filter((record) => record.user_id === id && record.work_date.startsWith(lastMonth))
    const piece = sum(month, ({ amount }) => fenOf(amount))
    keep('salary', {
      user_id: id,
      name: nickname,
      phone,
      salary_month: lastMonth,
      group_name: team.name,
      salary_type: 'piece',
      work_days: attendance.get(`${id}${lastMonth}`) ?? 0,
      total_quantity: sum(month, ({ quantity }) => quantity),
      piece_amount: yuanOf(piece),
      production_amount: yuanOf(piece),
      base_salary: 0,
      base_amount: 0,
      bonus: 0,
      bonus_amount: 0,
      other_income: 0,
      deduct_amount: 0,
      borrow_deduct: 0,
      attendance_fine: 0,
      total_amount: yuanOf(piece),
      net_amount: yuanOf(piece),
      rate_snapshot: { tier_id: tier.id, tier_name: tier.tier_name },
      is_confirmed: 0,
      paid_at: null,
      status: 'calculated',
      created_at: at(`${today().slice(0, 7)}-01`, 0),
    })
  }

  seedTrade()
  seedNotices()

  /** Purchases bring in what output takes, sales take out what output brings; the rest is the stock of today. */
  function seedTrade() {
    /** What was made since the last time, up to the evening before. */
    const madeBetween = (from: string, until: string) =>
      output.filter(({ work_date: day }) => day >= from && day < until)
    const party = (kind: string) => (name: string, index: number) =>
      keep(kind, {
        name,
        contact: ['陈先生', '林小姐', '何经理', '谢先生', '潘小姐'][index],
        contact_person: ['陈先生', '林小姐', '何经理', '谢先生', '潘小姐'][index],
        phone: `1370000${String(2000 + index)}`,
        address: '佛山市',
        remark: '',
        status: 1,
      })
    const customers = CUSTOMERS.map(party('customer'))
    const suppliers = SUPPLIERS.map(party('supplier'))
    const cash = { payment_mode: 'cash', payment_days: 0, month_end_settlement: 0 }
    const credit = { payment_mode: 'credit', payment_days: 30, month_end_settlement: 0 }
    const terms = (day: string, onCredit: boolean) =>
      onCredit ? { ...credit, due_date: dueDate(credit, day) } : { ...cash, due_date: day }
    const move = (
      item: Row,
      warehouse: Row,
      quantity: number,
      after: number,
      change_type: string,
      when: string,
    ) =>
      keep('inventory_log', {
        warehouse_id: warehouse.id,
        warehouse_name: warehouse.name,
        material_id: item.id,
        item_id: item.id,
        item_name: item.name,
        item_unit: item.unit,
        change_type,
        quantity,
        quantity_change: quantity,
        quantity_after: after,
        remark: '',
        operator_name: '马国华',
        created_at: when,
      })

    /** Most of what was due has been paid; some of it is late. */
    const settle = (
      kind: 'receipt' | 'payment',
      trade: Row<{ payment_mode: string; due_date: string; total: number }>,
    ) => {
      const { id, payment_mode, due_date: day, total } = trade
      if (payment_mode === 'cash' || day >= today() || between(1, 4) === 1) return
      const paid = { trade_id: id, amount: total, created_at: at(day, 660) }
      keep(kind, { ...paid, [`${kind}_date`]: day, [`${kind}_method`]: '银行转账' })
    }

    for (const [index, material] of materials.entries()) {
      const { id, warehouse, stock, reference_price: price } = material
      const recipes = new Map(products.map((product) => [product.id, product.recipe.get(id) ?? 0]))
      move(material, warehouse, stock, stock, 'initial_in', first)
      let since = days[0]!
      for (const day of days.filter((each, place) => place % 13 === index % 13 && past(each, 1050))) {
        const used = Math.round(
          sum(madeBetween(since, day), (made) => made.quantity * recipes.get(made.product_id)!),
        )
        if (!used) continue
        since = day
        const supplier = suppliers[index % suppliers.length]!
        const purchase = keep('purchase', {
          product_name: `${material.name} ${material.spec}`,
          material_id: id,
          warehouse_id: warehouse.id,
          quantity: used,
          returned_quantity: 0,
          unit: material.unit,
          unit_price: price,
          total: timesPrice(used, price),
          supplier: supplier.name,
          supplier_id: supplier.id,
          purchase_date: day,
          ...terms(day, index % 2 === 0),
          status: 'active',
          remark: '',
          created_at: at(day, 600),
        })
        settle('payment', purchase)
        move(material, warehouse, used, stock + used, 'purchase_in', at(day, 600))
        move(material, warehouse, -used, stock, 'production_consume', at(day, 1050))
      }
      keep('inventory', { warehouse_id: warehouse.id, material_id: id, quantity: stock, unit_cost: price })
    }

    for (const [index, product] of products.entries()) {
      let held = 0
      let since = days[0]!
      for (const [place, day] of days.entries()) {
        if (place % 9 !== index % 9 || !past(day, 1050)) continue
        const finished = sum(madeBetween(since, day), (made) =>
          made.product_id === product.id && made.quality === 'good' ? made.quantity : 0,
        )
        since = day
        held += finished
        const quantity = Math.floor(held / 12) * 10
        if (!quantity) continue
        const customer = customers[(index + place) % customers.length]!
        const sale = keep('sale', {
          product_name: product.name,
          material_id: product.id,
          warehouse_id: goods.id,
          quantity,
          returned_quantity: 0,
          unit: product.unit,
          unit_price: product.price,
          total: timesPrice(quantity, product.price),
          customer: customer.name,
          customer_id: customer.id,
          sale_date: day,
          ...terms(day, place % 2 === 0),
          status: 'active',
          remark: '',
          created_at: at(day, 1050),
        })
        settle('receipt', sale)
        move(product, goods, finished, held, 'product_in', at(day, 540))
        move(product, goods, -quantity, (held -= quantity), 'sales_out', at(day, 1050))
      }
      keep('inventory', { warehouse_id: goods.id, material_id: product.id, quantity: held, unit_cost: 0 })
    }
  }

  function seedNotices() {
    const boss = byRole('boss').id
    const notice = (day: string, title: string, content: string) =>
      keep('announcement', { title, content, sender_id: boss, target_all: 1, created_at: at(day, 540) })
    notice(
      days.at(-9)!,
      '高温天气作息调整',
      '中午 12:00 至 14:30 休息，下午下班顺延半小时。车间备有凉茶，请大家多喝水。',
    )
    notice(
      days.at(-2)!,
      '上月工资单已生成',
      '请在「我的工资」核对上月产量和工资，有出入请在三天内找郑敏核实。',
    )
  }
}
