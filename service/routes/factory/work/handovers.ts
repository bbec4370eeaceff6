import type { NewHandover } from '../../../../src/core/model/work/production'
import type { Api } from '../../../api'
import { today } from '../../../clock'
import { refuse } from '../../../refusal'
import { resource } from '../../../resource'
import { figures, needBoss, ownRows } from '../base/shared'

declare module '../../../database' {
  interface Kinds {
    shift_handover: NewHandover & { worker_id: number; worker_name: string }
  }
}

/** What one shift hands over to the next. */
export function answerPapers(api: Api) {
  api.get('/factory/shift-handovers/today', (ask) => {
    const rows = ownRows(ask, 'shift_handover', { handover_date: today() })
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
    check: (fields, ask, before) => {
      if (before && before.worker_id !== ask.user.id) refuse('只能修改自己的交接记录', 403)
      return {
        ...fields,
        worker_id: ask.user.id,
        worker_name: ask.user.nickname,
        ...figures(fields, 'last_shift_output', 'current_shift_output'),
      }
    },
    beforeDelete: (row, ask) => {
      if (row.worker_id !== ask.user.id) needBoss(ask)
    },
  })
}
