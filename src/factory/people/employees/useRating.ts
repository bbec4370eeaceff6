import { independentApi } from '@/core/api/independent'
import { monthOf } from '@/core/format/dates'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Form that rates an employee's work in the current month. `rated` receives this rating, not the average. */
export const useRating = (rated: (person: StaffMember, rating: number) => void) =>
  useFormSheet({
    fields: (_person: StaffMember) => ({ rating: 0, comment: '' }),
    wrong: ({ rating }) => ({ rating: !rating && '请先评分' }),
    body: ({ rating, comment }, { id, factory_id }) => ({
      factory_id,
      worker_id: id,
      rating,
      comment: comment.trim(),
      work_month: monthOf(),
    }),
    send: independentApi.addRating,
    saved: (_, { rating }, person) => rated(person, rating),
    done: '评价成功',
  })
