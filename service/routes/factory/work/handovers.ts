/*
 * Registers a count of today's shift handover notes and a resource whose `check` turns the sent
 * fields into the stored row. The author is taken from the signed-in user, not from the fields,
 * and later decides who may change or delete the note.
 */
import type {
  HandoversToday,
  NewHandover,
  ShiftHandoverRecord,
} from '../../../../src/core/model/work/production'
import type { Api } from '../../../api'
import type { StoredForm } from '../../../database'
import { today } from '../../../clock'
import { text } from '../../../fields'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { needBoss, notNegative, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    shift_handover: Handover
  }
}

type Handover = StoredForm<NewHandover & Omit<ShiftHandoverRecord, 'id'>> & { worker_id: number }

/** Endpoints for shift handover notes. */
export function addHandoverRoutes(api: Api) {
  api.get('/factory/shift-handovers/today', (request): HandoversToday => {
    const rows = ownRows(request, 'shift_handover', { handover_date: today() })
    // Shifts without a note today don't appear. Rows for early, early and late give a total of 3
    // with the counts 2 and 1.
    const shifts = [...new Set(rows.map(({ shift }) => shift))]
    return {
      totalCount: rows.length,
      shiftStats: shifts.map((shift) => ({ shift, count: rows.filter((row) => row.shift === shift).length })),
    }
  })
  resource(api, '/factory/shift-handovers', 'shift_handover', {
    searched: ['worker_name'],
    check(fields, request, before): Handover {
      // `check` returns the current user as the author, so without this refusal an edit by someone
      // else would take the note over.
      if (before && before.worker_id !== request.user.id) refuse('只能修改自己的交接记录', 403)
      return {
        worker_id: request.user.id,
        worker_name: request.user.nickname,
        shift: text(fields.shift) || refuse('请选择班次'),
        handover_date: text(fields.handover_date) || refuse('请选择日期'),
        last_shift_output: notNegative(fields.last_shift_output, '请填写有效数字'),
        current_shift_output: notNegative(fields.current_shift_output, '请填写有效数字'),
        machine_status: text(fields.machine_status),
        notes: text(fields.notes, 'remark'),
      }
    },
    // A correction is left to the author alone, but deletion is also open to the boss.
    beforeDelete: (row, request) => {
      if (row.worker_id !== request.user.id) needBoss(request)
    },
  })
}
