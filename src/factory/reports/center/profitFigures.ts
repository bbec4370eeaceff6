import type { ProfitReport } from '@/core/model/reports/reports'

type Costs = Pick<ProfitReport, 'materialCost' | 'laborCost' | 'otherCost' | 'materialCostLabel'>

/** What the month's money went for, as far as any did. */
export const costsOf = ({ materialCost, laborCost, otherCost, materialCostLabel }: Costs) =>
  [
    { label: materialCostLabel || '物料采购额', yuan: materialCost },
    { label: '人工成本', yuan: laborCost },
    { label: '其他费用', yuan: otherCost },
  ].filter(({ yuan }) => yuan > 0)

type Result = Pick<ProfitReport, 'revenue' | 'totalCost' | 'netProfit'>

/** What there is to say about a month that sold nothing. */
export function noSalesKind({ revenue, totalCost, netProfit }: Result): 'nothing' | 'costs' | undefined {
  if (revenue) return undefined
  if (netProfit < 0) return totalCost > 0 ? 'costs' : undefined
  return totalCost ? undefined : 'nothing'
}
