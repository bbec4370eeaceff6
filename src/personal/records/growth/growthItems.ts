/**
 * Holds the banners that lead freelancers, workers and bosses to their tutorials, as plain data
 * with the texts, link and picture of each.
 */
export type GrowthAudience = 'freelancer' | 'worker' | 'boss'

/** A banner that leads new users to a tutorial. */
interface GrowthItem {
  /**
   * In the entries below this is the audience followed by `_tutorial`.
   */
  id: string
  audience: GrowthAudience
  badge: string
  title: string
  chipText: string
  subtitle: string
  cta: string
  /**
   * A path within the app. Its `role` parameter repeats the entry's `audience`, so the two have to
   * be changed together.
   */
  to: string
  image: string
}

/** Links to the tutorials, one for each audience. */
export const GROWTH_ITEMS: GrowthItem[] = [
  {
    id: 'freelancer_tutorial',
    audience: 'freelancer',
    badge: '个人教程',
    title: '个人记工，从第一笔开始',
    chipText: '个人教程',
    subtitle: '按个人流程完成教学，添加产品后就能开始',
    cta: '看个人教程',
    to: '/tutorials?role=freelancer',
    image: '/growth/01-worker-phone.webp',
  },
  {
    id: 'worker_tutorial',
    audience: 'worker',
    badge: '员工教程',
    title: '员工报工，今天就能上手',
    chipText: '员工教程',
    subtitle: '加入工厂、报工、查工资，一步一步学',
    cta: '看员工教程',
    to: '/tutorials?role=worker',
    image: '/growth/02-factory-team.webp',
  },
  {
    id: 'boss_tutorial',
    audience: 'boss',
    badge: '老板必看',
    title: '从建厂到报表，老板一套管清',
    chipText: '老板教程',
    subtitle: '添加产品、邀请员工、核对报工，按流程一次学会',
    cta: '看老板教程',
    to: '/tutorials?role=boss',
    image: '/growth/03-boss-collab.webp',
  },
]
