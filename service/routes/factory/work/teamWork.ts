import { groupReportText } from '../../../../src/core/model/work/groupReport'
import type {
  GroupReportResult,
  NewGroupReport,
  RosterMember,
} from '../../../../src/core/model/work/production'
import { ENTERS_FOR_OTHERS } from '../../../../src/core/model/work/shopFloor'
import { type Api, type ApiRequest, DAYS_LATE } from '../../../api'
import type { StoredForm, Row, AllFields } from '../../../database'
import { number } from '../../../fields'
import { conflict, refuse } from '../../../refusal'
import { rounded } from '../base/measures'
import { belongsTo, type Group, leads } from '../base/teams'
import { membersOf } from '../base/members'
import { visibleTeam } from '../base/managedPeople'
import { notifyOfLeaverOutput } from './output'
import { updateStockAndCredits } from './byproducts'
import { bookOutput, requestedQuantity, reportedDay, notifyOfPastOutput } from './booking'
import type { Weights } from '../base/output'
import { ownProduct, toProductUnits } from '../base/products'
import { audit, byId, idsOf, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    group_report: StoredForm<Omit<NewGroupReport, 'worker_ids' | 'expected_snapshot'>, GroupReport>
  }
}

/** Output that a team reported together. Each member's output record refers to it. */
type GroupReport = Weights & {
  group_id: number
  group_name: string
  reported_by: number
  product_id: number
  product_name: string
  unit: string
  work_date: string
  worker_count: number
  total_quantity: number
  /** As measured: weighed goods in kilograms. */
  quantity: number
}

/** The current members of a team. */
export const rosterOf = (request: ApiRequest, { id }: Row<Group>) =>
  membersOf(request).filter(({ group_id }) => group_id === id)

/** The team's members when the report was entered, including people who have moved or left since. */
function membersAtEntry(request: ApiRequest, { id }: Row<Group>, workerIds: number[]) {
  const people = byId([
    ...membersOf(request),
    ...workerIds.flatMap((each) => request.db.get('account', each) ?? []),
  ])
  return [...people.values()]
    .map((person) => request.asEntered('account', person))
    .filter(({ factory_id, group_id }) => factory_id === request.factoryId && group_id === id)
}

/**
 * Refuses a team report with a conflict if others have reported the same output and the sender doesn't know
 * it, because the team would be paid twice. The request contains the number of reports that he knows of.
 */
function needKnownReports(request: ApiRequest, { id }: Row<Group>, product_id: number, work_date: string) {
  const { reports: known } = Object(request.body.expected_snapshot) as { reports?: unknown }
  if (known === undefined) return
  const ofOthers = ownRows(request, 'output', { product_id, work_date }).filter(
    (record) => record.group_report_id && record.group_id === id && record.reported_by !== request.user.id,
  )
  const reports = new Set(ofOthers.map(({ group_report_id }) => group_report_id)).size
  if (reports <= number(known)) return
  const last = ofOthers.at(-1)!
  const message = groupReportText(request.db.get('account', last.reported_by!)?.nickname, last)
  conflict({ reports }, { reports: known }, message)
}

/** Creates one report for a team. Each member is credited with the full quantity, at his own price. */
function reportForTeam(request: ApiRequest) {
  const { body, db, factoryId, user } = request
  const group = visibleTeam(request, body.group_id)
  const requestedIds = body.worker_ids === undefined ? undefined : idsOf(body.worker_ids)
  const roster = membersAtEntry(request, group, requestedIds ?? [])
  const workerIds = requestedIds ?? roster.map(({ id }) => id)
  if (!workerIds.every((id) => roster.some((worker) => worker.id === id)))
    refuse('花名册已变化，请刷新后再上报')
  const workers = roster.filter(({ id }) => workerIds.includes(id))
  if (!workers.length) refuse('花名册为空，无法上报')
  const product = ownProduct(request, body.product_id)
  const made = requestedQuantity(product, body, body.total_quantity)
  const isOwn = belongsTo(group, user)
  if (!isOwn) request.demand(...ENTERS_FOR_OTHERS)
  const work_date = reportedDay(request, undefined, isOwn ? undefined : DAYS_LATE)
  needKnownReports(request, group, product.id, work_date)
  const summary = db.insert('group_report', {
    factory_id: factoryId,
    group_id: group.id,
    group_name: group.name,
    reported_by: user.id,
    product_id: product.id,
    product_name: product.name,
    unit: product.unit,
    work_date,
    ...made,
    total_quantity: rounded(toProductUnits(product, made.quantity)),
    worker_count: workers.length,
  })
  const records = workers.map((worker) =>
    bookOutput(request, worker, product, {
      ...made,
      work_date,
      group_report_id: summary.id,
      group_id: group.id,
    }),
  )
  updateStockAndCredits(request, records[0]!, workers)
  notifyOfLeaverOutput(request, records[0]!)
  const { quantity, unit } = records[0]!
  const each = `${group.name}${workers.length}人 ${work_date} ${product.name} 每人${quantity}${unit}`
  if (isOwn) notifyOfPastOutput(request, each, records)
  else audit(request, '产量', `代填集体产量：${each}`)
  return { group_report_id: summary.id, ...summary } satisfies AllFields<GroupReportResult>
}

function teamRoster(request: ApiRequest) {
  const group = visibleTeam(request, request.id)
  const roster = rosterOf(request, group)
    .map((member): AllFields<RosterMember> => ({
      id: member.id,
      name: member.nickname,
      role: leads(group, member) ? 'leader' : 'worker',
    }))
    .sort((a, b) => Number(b.role === 'leader') - Number(a.role === 'leader'))
  return { group_id: group.id, group_name: group.name, roster }
}

/**
 * Endpoints that create a team report, and list the team's members for it. Each member is credited with the
 * full quantity.
 */
export function addTeamWorkRoutes(api: Api) {
  api.post('/factory/records/group-report', (request) => reportForTeam(request.asOfEntry))
  api.get('/factory/group-roster/:id', teamRoster)
}
