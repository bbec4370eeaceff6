import type { ReportTopic } from '@/core/model/reports/readers'

/** Tabs of the report centre, in order. Exports have the same names on the service. */
export const REPORT_TABS = [
  { value: 'production', label: '产量' },
  { value: 'salary', label: '工资' },
  { value: 'sales', label: '销售' },
  { value: 'purchases', label: '采购' },
  { value: 'profit', label: '利润' },
  { value: 'finance', label: '财务' },
  { value: 'inventory', label: '库存' },
  { value: 'quality', label: '品质' },
] as const
type ReportTab = (typeof REPORT_TABS)[number]['value']

/** Groups of reports, each with its own link in the menu. */
export const REPORT_GROUPS: Record<string, { title: string; tabs: ReportTab[] }> = {
  production: { title: '生产与人工', tabs: ['production', 'salary', 'quality'] },
  trade: { title: '采购与销售', tabs: ['sales', 'purchases'] },
  finance: { title: '财务与库存', tabs: ['finance', 'profit', 'inventory'] },
}

/** Daily reports, which have their own period instead of the month of the page. */
export const RANGE_TABS = ['production', 'sales', 'purchases'] as const
export type RangeTab = (typeof RANGE_TABS)[number]
export const isRangeTab = (tab: ReportTab): tab is RangeTab =>
  (RANGE_TABS as readonly ReportTab[]).includes(tab)

/**
 * Reports that the user may read: those of the `group` (a key of `REPORT_GROUPS`), or all if there are none
 * in it. `startsGroup` marks the first one after another group.
 */
export function tabsOf(group?: string, mayRead: (topic: ReportTopic) => boolean = () => true) {
  const groupOf = (tab: ReportTab) => Object.values(REPORT_GROUPS).findIndex(({ tabs }) => tabs.includes(tab))
  const read = REPORT_TABS.filter(({ value }) => mayRead(value))
  const ofGroup = read.filter(({ value }) => !group || REPORT_GROUPS[group]!.tabs.includes(value))
  // Without permission for any report of the group, show all that the user may read.
  const shown = ofGroup.length ? ofGroup : read
  return shown.map((tab, place) => ({
    ...tab,
    startsGroup: place > 0 && groupOf(shown[place - 1]!.value) !== groupOf(tab.value),
  }))
}

/** The tab that a tap on a key figure opens; none for the number of workers. */
export const INDICATOR_TAB_TARGETS: Record<string, ReportTab | undefined> = {
  revenue: 'sales',
  'net-profit': 'profit',
  'total-output': 'production',
  'labor-cost': 'salary',
}

/** Explains below a report how its figures are calculated. */
export const REPORT_NOTES: Partial<Record<ReportTab, string>> = {
  salary:
    '这些数怎么算的：工资 = 计件/固定 + 其他收入 − 扣款。其他收入（加班等）发了就会进本页待发放；正式进工资单需在工资中心「生成工资」。',
  finance: '这些数怎么算的：应收=客户欠款总额，应付=供应商欠款总额，净现金流=收入-支出',
  profit: '这些数怎么算的：利润 = 营收 − 物料 − 人工成本（工资单 + 未并入工资单的其他收入）− 其他费用',
}
