import { staffApi } from '@/core/api/factory/people'
import type { StaffMember } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'
import { changedRoles, type Matrix, type Ticks, ticksOf } from './basicRights'

const readMatrix = async (): Promise<Matrix | undefined> => (await staffApi.getPermissions())?.matrix

/**
 * Form for the basic rights of each role. It opens only after the current rights are loaded, and saves only
 * what was changed in it.
 */
export function useRoleRights() {
  /** The ticks when the form was opened, and those sent since: after a lost response, they may be saved. */
  let former: Ticks[] = []
  const form = useFormSheet({
    fields: ({ matrix }: { person: StaffMember; matrix?: Matrix }) => ticksOf(matrix),
    body: (ticks) => JSON.parse(JSON.stringify(ticks)) as Ticks,
    async send(ticks, options) {
      const changed = changedRoles(former, ticks, await readMatrix())
      former.push(ticks)
      await Promise.all(
        changed.map(({ role, perm_keys }) =>
          staffApi.updatePermission(
            role,
            { perm_keys },
            { ...options, idempotencyKey: `${options.idempotencyKey}:${role}` },
          ),
        ),
      )
    },
    done: '保存成功',
    failed: '保存失败',
  })
  return Object.assign(form, {
    /** Opens the form for all roles. The person's name only appears in the title. */
    async show(person: StaffMember) {
      try {
        const matrix = await readMatrix()
        former = [ticksOf(matrix)]
        form.open({ person, matrix })
      } catch {
        toast.fail('权限没有读到，请稍后再试')
      }
    },
  })
}
