import type { Right } from '../people/rights'

/** The right for the reports on each topic. */
const RIGHT_BY_TOPIC = {
  production: 'production.report.view',
  salary: 'payroll.review',
  sales: 'sales.report.view',
  purchases: 'purchase.report.view',
  profit: 'profit.report.view',
  finance: 'finance.report.view',
  inventory: 'inventory.report.view',
  quality: 'production.report.view',
} as const satisfies Record<string, Right>

export type ReportTopic = keyof typeof RIGHT_BY_TOPIC

/**
 * Whether a user may read the reports on a topic: with its own right, or with the one for the report centre.
 * `holds` tells which rights the user has.
 */
export const mayReadReport = (topic: ReportTopic, holds: (right: Right) => boolean) =>
  holds('reports-center.view') || holds(RIGHT_BY_TOPIC[topic])
