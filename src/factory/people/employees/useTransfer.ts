import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Moves one person, or all that were ticked, to another team. */
export const useTransfer = () =>
  useFormSheet({
    fields: (_people: StaffMember[]) => ({ toGroupId: 0 }),
    body: (fields) => fields,
    send: ({ toGroupId }, options, people): Promise<unknown> => {
      const ids = people.map(({ id }) => id)
      return ids.length > 1
        ? staffApi.batchTransfer(ids, toGroupId, options)
        : staffApi.transferStaff(ids[0]!, { toGroupId }, options)
    },
    done: (people) => (people.length > 1 ? '批量转移成功' : '转移成功'),
    failed: (people) => (people.length > 1 ? '批量转移失败' : '转移失败'),
  })
