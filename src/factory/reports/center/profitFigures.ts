import type { ProfitReport } from '@/core/model/reports/reports'

type Costs = Pick<ProfitReport, 'materialCost' | 'laborCost' | 'otherCost' | 'materialCostLabel'>

/** Costs of the month by kind, without those of zero. */
export const costsOf = ({ materialCost, laborCost, otherCost, materialCostLabel }: Costs) =>
  [
    { label: materialCostLabel || '物料采购额', yuan: materialCost },
    { label: '人工成本', yuan: laborCost },
    { label: '其他费用', yuan: otherCost },
  ].filter(({ yuan }) => yuan > 0)

type Result = Pick<ProfitReport, 'revenue' | 'totalCost' | 'netProfit'>

/**
 * For a month without sales: "costs" if it made a loss, "nothing" if there were no costs either. Otherwise
 * undefined.
 */
export function noSalesKind({ revenue, totalCost, netProfit }: Result): 'nothing' | 'costs' | undefined {
  if (revenue) return undefined
  if (netProfit < 0) return totalCost > 0 ? 'costs' : undefined
  return totalCost ? undefined : 'nothing'
}
