import { addDays, today } from '../clock'
import type { Chronicle } from './chronicle'
import type { Worker } from './people'

/** Days from today to the end of each contract; none for one without an end. Some end soon, some have ended. */
const ENDS = [null, 12, 210, null, 27, -16, 395, 86, null, 3]

export function seedContracts({ keep, at }: Chronicle, workers: Worker[]) {
  for (const [place, { id, nickname, phone }] of workers.entries()) {
    const days = ENDS[place % ENDS.length]!
    const start_date = addDays(today(), -(150 + place * 13))
    keep('contract', {
      worker_id: id,
      worker_name: nickname,
      worker_phone: phone,
      contract_type: place % 7 === 5 ? '临时' : '全职',
      start_date,
      end_date: days === null ? '' : addDays(today(), days),
      status: place === 14 ? 'terminated' : 'active',
      remark: place % 7 === 5 ? '旺季用工' : '',
      created_at: at(start_date, 540),
    })
  }
}
