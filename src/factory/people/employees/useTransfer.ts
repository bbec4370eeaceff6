/*
 * Describes the transfer form for a selection of staff, where the number of people decides both
 * the endpoint and the wording of the messages.
 */
import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Form that moves one or several people to another team. */
export const useTransfer = () =>
  useFormSheet({
    fields: (_people: StaffMember[]) => ({ toGroupId: 0 }),
    body: ({ toGroupId }, people) => ({ ids: people.map(({ id }) => id), toGroupId }),
    // Needs at least one person: a single id goes to the endpoint for one person, two or more to
    // the batch endpoint.
    send: ({ ids, toGroupId }, options): Promise<unknown> =>
      ids.length > 1
        ? staffApi.batchTransfer(ids, toGroupId, options)
        : staffApi.transferStaff(ids[0]!, { toGroupId }, options),
    done: (people) => (people.length > 1 ? '批量转移成功' : '转移成功'),
    failed: (people) => (people.length > 1 ? '批量转移失败' : '转移失败'),
  })
