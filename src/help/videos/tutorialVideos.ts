import { build } from '@/platform/page/build'

/** A tutorial video. Without `externalUrl`, its card opens `fallbackPath`, a page of this application. */
export interface TutorialVideo {
  id: string
  title: string
  description: string
  /** Minutes and seconds, such as "03:00". */
  duration: string
  cover: string
  source: string
  externalUrl: string
  fallbackPath: string
}

export interface TutorialVideoRole {
  id: string
  label: string
  description: string
  videos: TutorialVideo[]
}

export interface VideoLink {
  kind: 'external' | 'internal'
  href: string
  label: string
}

const PHONE = '/growth/01-worker-phone.webp'
const TEAM = '/growth/02-factory-team.webp'
const BOSS = '/growth/03-boss-collab.webp'
const MEMBER = '/growth/04-member-soft.webp'

const video = (
  id: string,
  duration: string,
  cover: string,
  title: string,
  description: string,
): TutorialVideo => ({
  id,
  title,
  description,
  duration,
  cover,
  source: 'douyin',
  externalUrl: '',
  fallbackPath: '/guide',
})

export const TUTORIAL_VIDEO_CATALOG: { roles: TutorialVideoRole[] } = {
  roles: [
    {
      id: 'freelancer',
      label: '个人',
      description: '添加产品、记工记账、看报表，边做边学',
      videos: [
        video('freelancer-start', '03:00', PHONE, '第一次使用', '从登录到在“记工”页记下第一笔'),
        video('freelancer-add-product', '02:20', TEAM, '添加产品', '填好单位和单价，以后记工更快'),
        video(
          'freelancer-record-reports',
          '04:20',
          MEMBER,
          '记工记账，看报表',
          '记数量、工时和收支，再看合计和明细',
        ),
      ],
    },
    {
      id: 'boss',
      label: '工厂老板',
      description: '创建工厂、设置产品、管理员工、看经营数据',
      videos: [
        video('boss-start', '04:10', BOSS, '创建工厂', '第一次进来先建厂，再选计件、计时或混合'),
        video(
          'boss-products-and-staff',
          '04:30',
          TEAM,
          '产品和员工',
          '维护工价，邀请员工，分配各人能用的功能',
        ),
        video(
          'boss-reconcile-reports',
          '04:00',
          BOSS,
          '核对和结算',
          '先核对报工、工资和经营数据，再决定结算',
        ),
      ],
    },
    {
      id: 'worker',
      label: '工厂员工',
      description: '加入工厂、报工、核对自己的记录',
      videos: [
        video('worker-start', '02:30', TEAM, '加入工厂', '接受老板的邀请，进入工厂'),
        video('worker-report-work', '03:10', PHONE, '每天报工', '报当天的工时或产量'),
        video('worker-check-income', '02:40', MEMBER, '查自己的工资', '看自己的报工、工资和历史记录'),
      ],
    },
    {
      id: 'supplier',
      label: '供货商',
      description: '绑定合作方、记送货、查货款',
      videos: [
        video('supplier-start', '02:30', TEAM, '供货商入门', '先认识工作台，再绑定工厂或个人客户'),
        video('supplier-bind-partner', '03:20', BOSS, '绑定合作方', '用邀请码或手动添加工厂和个人客户'),
        video('supplier-delivery-payment', '04:00', MEMBER, '送货和货款', '录入送货，跟进付款，确认收款'),
      ],
    },
  ],
}

/**
 * Pages with pictures, by role. Cards that link to the picture guide open these if the user is already there. For
 * other roles they scroll down to the guide's steps.
 */
export const PICTURE_PAGES: Record<string, string> = {
  boss: '/help?role=boss',
  worker: '/help?role=worker',
  supplier: '/tutorials',
}

/** Returns the roles of the catalogue that have an id, a label and a list of videos. */
export const validVideoRoles = (catalog: { roles?: unknown } = TUTORIAL_VIDEO_CATALOG) =>
  (Array.isArray(catalog.roles) ? (catalog.roles as Partial<TutorialVideoRole>[]) : []).filter(
    (role): role is TutorialVideoRole =>
      typeof role?.id === 'string' && typeof role.label === 'string' && Array.isArray(role.videos),
  )

/** Whether a card may open this address: https only, and only the sites in `suffixes`. */
export function isAllowedVideoUrl(value: unknown, suffixes = build.videoHosts): boolean {
  if (typeof value !== 'string') return false
  try {
    const { protocol, hostname } = new URL(value.trim())
    // ".example.com" allows example.com and its subdomains, but not "myexample.com".
    return protocol === 'https:' && suffixes.some((suffix) => `.${hostname.toLowerCase()}`.endsWith(suffix))
  } catch {
    return false
  }
}

/**
 * The link of a card: its video if that is allowed, else a page of this application, usually the picture
 * guide for the same role.
 */
export function resolveCardLink(
  { externalUrl, fallbackPath, source }: Pick<TutorialVideo, 'externalUrl' | 'fallbackPath' | 'source'>,
  roleId = '',
  suffixes?: string[],
): VideoLink {
  if (isAllowedVideoUrl(externalUrl, suffixes))
    return {
      kind: 'external',
      href: externalUrl.trim(),
      label: source === 'douyin' ? '打开抖音视频' : '打开视频',
    }
  const href = fallbackPath || '/guide?section=tutorial-videos'
  const ofRole = roleId && href.startsWith('/guide')
  return {
    kind: 'internal',
    href: ofRole ? `/guide?section=tutorial-videos&role=${encodeURIComponent(roleId)}` : href,
    label: '打开图文资料',
  }
}
