import { type Account, NEW_ACCOUNT } from '../accounts'
import { insertPresetRoles } from '../routes/factory/people/roles'
import type { Chronicle } from './chronicle'

const TEAMS = [
  { name: '冲压车间', icon: '🏭', icon_color: 'c-blue', teams: ['冲压一组', '冲压二组'] },
  { name: '装配车间', icon: '🔧', icon_color: 'c-green', teams: ['装配组', '包装组'] },
]
const WORKERS =
  '李桂兰 王大勇 刘春梅 赵铁柱 黄丽萍 徐建军 朱红霞 胡金水 高小燕 罗志明 梁秋菊 宋国强 唐美玲 韩东升 冯翠花 曹永福 彭小兵 曾玉珍'.split(
    ' ',
  )

const TIERS: [string, number, number][] = [
  ['学徒', 0.9, 150],
  ['普工', 1, 190],
  ['熟练工', 1.12, 230],
  ['大师傅', 1.25, 280],
]

/** Creates workshops with their teams, and returns only the teams. */
export function seedTeams({ add }: Chronicle) {
  return TEAMS.flatMap(({ teams: names, ...workshop }) => {
    const group = { leader_id: null, default_role_id: null, scope_enabled: 0 as const, product_ids: [] }
    const { id } = add('group', { ...group, ...workshop, parent_id: null })
    return names.map((name) => add('group', { ...group, ...workshop, name, icon: '🔨', parent_id: id }))
  })
}
type Team = ReturnType<typeof seedTeams>[number]

export function seedTiers({ add, days }: Chronicle) {
  return TIERS.map(([tier_name, factor, daily_wage]) => ({
    factor,
    ...add('tier', {
      tier_name,
      daily_wage,
      piece_rate: Math.round(factor * 40) / 100,
      effective_date: days[0],
      status: 'active',
    }),
  }))
}
export type Tier = ReturnType<typeof seedTiers>[number]

/** Adds colleagues of the demonstration's factory worker, and assigns all of them to teams and wage tiers. */
export function seedWorkers(
  { db, add, days, first }: Chronicle,
  demoWorker: Account,
  password: string,
  teams: Team[],
  tiers: Tier[],
) {
  const workers = [
    demoWorker,
    ...WORKERS.map((name, index) =>
      db.insert('account', {
        ...NEW_ACCOUNT,
        created_at: first,
        username: name,
        nickname: name,
        phone: `139000001${String(index + 10)}`,
        password,
        factory_id: demoWorker.factory_id,
        opened_by: demoWorker.factory_id,
        factory_role: 'worker',
        share_code: String(620_400 + index),
      }),
    ),
  ].map((worker, index) => ({
    tier: tiers[[2, 1, 1, 3, 0, 2][index % 6]!]!,
    team: teams[index % teams.length]!,
    // Stored directly, because a change through the service would only apply from today.
    ...db.change('account', worker.id, {
      group_id: teams[index % teams.length]!.id,
      joined_at: first,
      can_retro_record: index === 0,
      // Some of the packers are paid by the day.
      ...(index % 8 === 7 && { salary_type: 'daily', daily_salary: 210 }),
    }),
  }))
  for (const { id, tier } of workers)
    add('tier_binding', { user_id: id, tier_id: tier.id, effective_date: days[0], expired_at: null })
  return workers
}
export type Worker = ReturnType<typeof seedWorkers>[number]

/** Sets the monthly salaries of everyone but the workers and the boss. */
export function seedSalaries({ db, first }: Chronicle, staff: Account[]) {
  const salaries = {
    boss: null,
    manager: 8500,
    finance: 7200,
    inspector: 6000,
    warehouse: 5600,
    director: 11000,
    admin: 6200,
  }
  for (const { id, factory_role } of staff)
    if (factory_role !== 'worker')
      db.change('account', id, {
        salary_type: 'monthly',
        monthly_salary: salaries[factory_role as keyof typeof salaries],
        joined_at: first,
      })
}

/** Creates the preset roles, and gives one of the packers the inspector's. */
export function seedRoles({ db, factoryId }: Chronicle, workers: Worker[]) {
  insertPresetRoles(db, factoryId)
  const inspectorRole = db.first('role', { factory_id: factoryId, name: '质检员' })!
  db.change('account', workers.find(({ nickname }) => nickname === '梁秋菊')!.id, {
    custom_role_id: inspectorRole.id,
  })
}
