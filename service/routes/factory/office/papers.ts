/*
 * Provides the endpoints for work contracts and for the notes one shift leaves to the next. Both
 * kinds get their usual endpoints from resource, with checks that add the worker's details to the
 * row. Contracts also have their own list and a step to terminate them, and handovers a count per
 * shift for today. Whether a contract has expired is worked out when it is read, by the same
 * function for the list and the single view.
 */
import type { Api } from '../../../api'
import { now, today } from '../../../clock'
import type { Row } from '../../../database'
import { dayAsked } from '../../../fields'
import { refuse } from '../../../refusal'
import { paged, resource } from '../../../resource'
import { memberOf } from '../people/members'
import { figures, needBoss, ownRows } from '../base/shared'
import { steps } from '../base/steps'

declare module '../../../database' {
  interface Kinds {
    contract: Fields
    shift_handover: Fields
  }
}

/** Contracts with workers, and what one shift hands over to the next. */
export function answerPapers(api: Api) {
  // Expiry is not stored: the row keeps the status "active". A contract is still active on its end
  // date itself and expires the day after, and one without an end date never expires. Terminated
  // contracts stay terminated.
  const standing = (row: Row) =>
    row.status === 'active' && row.end_date && String(row.end_date) < today()
      ? { ...row, status: 'expired' }
      : row
  api.get('/factory/contracts', (ask) => {
    needBoss(ask)
    const { status = 'all', keyword = '' } = ask.query
    // The status is worked out before filtering, so that "expired" finds contracts and "active"
    // leaves them out. An empty status means all, and an empty keyword matches each name.
    const rows = ownRows(ask, 'contract')
      .map(standing)
      .filter((row) => status === 'all' || !status || row.status === status)
      .filter((row) => String(row.worker_name).includes(keyword.trim()))
    return {
      ...paged(rows.reverse(), ask.query, 20),
      page: Number(ask.query.page) || 1,
    }
  })
  steps(api, '/factory/contracts', 'contract', {
    terminate: {
      method: 'put',
      from: ['active'],
      to: 'terminated',
      take: () => ({ terminated_at: now() }),
    },
  })
  resource(api, '/factory/contracts', 'contract', {
    read: ['contract'],
    required: { worker_id: '请选择员工', contract_type: '请选择合同类型', start_date: '请选择开始日期' },
    defaults: { status: 'active', end_date: '', remark: '' },
    view: () => standing,
    // An empty end date means that the contract is open-ended. Name and phone are copied from the
    // member whenever the contract is checked, so values sent for them are replaced.
    check(fields, ask) {
      const worker = memberOf(ask, fields.worker_id)
      const [start_date, end_date] = [dayAsked(fields.start_date), dayAsked(fields.end_date, '')]
      // Both dates may be the same, which gives a contract for one day.
      if (end_date && end_date < start_date) refuse('结束日期不能早于开始日期')
      return { ...fields, start_date, end_date, worker_name: worker.nickname, worker_phone: worker.phone }
    },
  })

  api.get('/factory/shift-handovers/today', (ask) => {
    const rows = ownRows(ask, 'shift_handover', { handover_date: today() })
    // Only shifts that have a handover today appear, each once, so their counts add up to
    // totalCount.
    const shifts = [...new Set(rows.map(({ shift }) => shift))]
    return {
      totalCount: rows.length,
      shiftStats: shifts.map((shift) => ({ shift, count: rows.filter((row) => row.shift === shift).length })),
    }
  })
  resource(api, '/factory/shift-handovers', 'shift_handover', {
    required: { shift: '请选择班次', handover_date: '请选择日期' },
    searched: ['worker_name'],
    defaults: { last_shift_output: 0, current_shift_output: 0 },
    // The author is taken from the request's user, not from the fields, so nobody can write a
    // handover in another person's name. The boss can't change other people's handovers either.
    check: (fields, ask, before) => {
      if (before && before.worker_id !== ask.user.id) refuse('只能修改自己的交接记录', 403)
      return {
        ...fields,
        worker_id: ask.user.id,
        worker_name: ask.user.nickname,
        ...figures(fields, 'last_shift_output', 'current_shift_output'),
      }
    },
    // Deleting is less strict than changing: the boss may delete any handover, others only their
    // own.
    beforeDelete: (row, ask) => {
      if (row.worker_id !== ask.user.id) needBoss(ask)
    },
  })
}
