import type { SupplierInviteCode } from '../../../../src/core/model/trade/trade'
import type { Api, Ask } from '../../../api'
import { minutesFromNow } from '../../../clock'
import type { AllFields } from '../../../database'
import { number, text } from '../../../fields'
import { refuse } from '../../../refusal'
import { needBoss, ownRows } from '../base/shared'
import { createReadableCode } from '../people/joining'

const VALID_MINUTES = 24 * 60

function generate(ask: Ask) {
  needBoss(ask)
  const count = Math.min(20, Math.max(1, Math.trunc(number(ask.body.count)) || 1))
  const expires_at = minutesFromNow(VALID_MINUTES)
  const codes = Array.from({ length: count }, () =>
    ask.db.insert('supplier_invite', {
      factory_id: ask.factoryId!,
      code: createReadableCode(),
      expires_at,
      used_by: null,
      used_at: null,
    }),
  )
  return { codes }
}

/** Endpoints for the codes with which suppliers connect to the factory. */
export function answerSupplierInvites(api: Api) {
  const path = '/factory/supplier-invite-codes'
  api.get(path, (ask) => {
    needBoss(ask)
    return { list: ownRows(ask, 'supplier_invite').reverse() satisfies AllFields<SupplierInviteCode>[] }
  })
  api.post(`${path}/generate`, generate)
  api.delete(`${path}/:code`, (ask) => {
    needBoss(ask)
    const [invite] = ownRows(ask, 'supplier_invite', { code: text(ask.params.code) })
    if (!invite) return refuse('邀请码不存在或已删除', 404)
    if (invite.used_by) refuse('邀请码已使用，不能删除')
    ask.db.remove('supplier_invite', invite.id)
    return { id: invite.id }
  })
}
