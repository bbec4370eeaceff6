import type { Api, ApiRequest } from '../api'
import { now } from '../clock'
import { anyKind, type Database, type Kind } from '../database'
import { without } from '../fields'
import { leaveFamilies } from './family'

/** Wages and money records must be kept after the account is deleted, without naming the person. */
const KEPT_KINDS: Kind[] = [
  'work_record',
  'work_product',
  'work_place',
  'work_payment',
  'work_day',
  'work_month',
  'pay_terms',
  'wage_paid',
  'bonus',
  'book_entry',
  'supplier_delivery',
  'commission',
  'withdrawal',
  'feature_wish',
]
const FORGOTTEN_KINDS: Kind[] = [
  'day_word',
  'book_category',
  'borrowing',
  'memo',
  'notification',
  'supplier_relation',
  'share_link',
  'identity',
  'wecom_identity',
  'sign_in',
  'support_ticket',
  'promoter_rate',
  'promoter_review',
  'family_member',
  'tutorial_session',
]
/** Data about members that belongs to the factory. */
const FACTORY_KINDS: Kind[] = [
  'output',
  'attendance',
  'leave_request',
  'overtime',
  'secondment',
  'advance',
  'salary',
  'paid_lines',
  'late_change',
  'exit',
  'reward',
]

/**
 * Deletes an account and its personal data. Records of wages and money are kept; a factory's wage statements
 * still contain the name, but no phone number.
 */
export function forgetPerson(db: Database, userId: number) {
  leaveFamilies(db, userId)
  for (const kind of FORGOTTEN_KINDS)
    for (const row of db.find(anyKind(kind), { user_id: userId })) db.remove(anyKind(kind), row.id)
  for (const { id } of db.find('session', { user_id: userId })) db.remove('session', id)
  for (const { id } of db.find('work_place', { user_id: userId }))
    db.change('work_place', id, { address: '', contact: '' })
  // A withdrawal in progress still needs its account details.
  for (const { id, status } of db.find('withdrawal', { user_id: userId }))
    if (status !== 'pending' && status !== 'approved')
      db.change('withdrawal', id, { account: '', account_name: '' })
  for (const kind of ['salary', 'exit'] as const)
    for (const { id } of db.find(kind, { user_id: userId })) db.change(kind, id, { phone: null })
  db.remove('account', userId)
}

/** All data stored about the user, without secrets and the operators' own notes. */
function personalData({ db, user }: ApiRequest) {
  const rows = (kind: string) =>
    db
      .find(anyKind(kind), { user_id: user.id })
      .map((row) => without(row, 'token', 'token_hash', 'resolution'))
  const kinds = [...KEPT_KINDS, ...FORGOTTEN_KINDS, ...FACTORY_KINDS]
  return {
    exported_at: now(),
    account: without(user, 'password'),
    devices: rows('session'),
    ...Object.fromEntries(kinds.map((kind) => [kind, rows(kind)])),
  }
}

/** The endpoint with which users export their data. */
export function addPersonalDataRoutes(api: Api) {
  api.get('/independent/export-personal-data', personalData)
}
