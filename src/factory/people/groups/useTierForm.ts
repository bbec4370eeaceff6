import { salaryRateApi } from '@/core/api/factory/pay'
import { factoryToday } from '@/core/format/dates'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'

/**
 * Form that sets the wage tier of a person who has just joined a team. The user chooses only the tier;
 * `TierWizard` fills in all products of the team, if there are any.
 */
export const useTierForm = () =>
  useFormSheet({
    fields: (_arrival: { person: StaffMember; teamId: number }) => ({
      tierId: undefined as number | undefined,
      productIds: [] as number[],
    }),
    wrong: ({ tierId }) => ({ tierId: !tierId && '请选择薪资档位（初级/中级/高级）' }),
    body: ({ tierId, productIds }, { person }) => ({
      user_id: person.id,
      tier_id: tierId!,
      effective_date: factoryToday(),
      product_ids: productIds,
    }),
    send: salaryRateApi.bindPerson,
    saved: (_, { product_ids }) =>
      toast.success(
        product_ids.length
          ? '档位已定，已继承本组产品；集体报工将按全量×档位价计薪'
          : '档位已定；请到产品向导把此人绑到本线产品',
      ),
    failed: '绑定失败',
  })
export type TierForm = ReturnType<typeof useTierForm>
