/*
 * Lets the boss hand out supplier invite codes in batches, list them and withdraw them. The
 * handlers call needBoss before they touch supplier_invite rows, which carry the factory of the
 * request. New rows start with used_by null, and that field later decides whether a code can still
 * be deleted.
 */
import type { SupplierInviteCode } from '../../../../src/core/model/trade/trade'
import type { Api, ApiRequest } from '../../../api'
import { minutesFromNow } from '../../../clock'
import type { AllFields } from '../../../database'
import { number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { needBoss, ownRows } from '../base/shared'
import { createReadableCode } from '../people/joining'

const VALID_MINUTES = 24 * 60

function generate(request: ApiRequest) {
  needBoss(request)
  // Cuts off fractions, turns 0 or NaN into 1 and keeps the result within 1 to 20: 2.9 gives 2, -3
  // gives 1 and 50 gives 20.
  const count = Math.min(20, Math.max(1, Math.trunc(number(request.body.count)) || 1))
  // Computed once, so that the codes of a batch expire together.
  const expires_at = minutesFromNow(VALID_MINUTES)
  const codes = Array.from({ length: count }, () =>
    request.db.insert('supplier_invite', {
      factory_id: request.factoryId!,
      code: createReadableCode(),
      expires_at,
      used_by: null,
      used_at: null,
    }),
  )
  return { codes }
}

/** Endpoints with which the boss lists, creates and deletes the codes that suppliers need to connect. */
export function addSupplierInviteRoutes(api: Api) {
  const path = '/factory/supplier-invite-codes'
  api.get(path, (request) => {
    needBoss(request)
    return { list: ownRows(request, 'supplier_invite').reverse() satisfies AllFields<SupplierInviteCode>[] }
  })
  api.post(`${path}/generate`, generate)
  api.delete(`${path}/:code`, (request) => {
    needBoss(request)
    const [invite] = ownRows(request, 'supplier_invite', { code: text(request.params.code) })
    if (!invite) return refuse('邀请码不存在或已删除', 404)
    if (invite.used_by) refuse('邀请码已使用，不能删除')
    request.db.remove('supplier_invite', invite.id)
    return { id: invite.id }
  })
}
