import { staffApi } from '@/core/api/factory/people'
import { onlyIfChanged } from '@/core/edits'
import type { OrgNode, OrgNodeFields, OrgNodeSettings } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { NEW_LOOK } from './nodeLooks'

const checkName = ({ name }: { name: string }) => ({ name: !name.trim() && '名称不能为空' })

/** The parent's id for workshops that belong directly to the factory. */
export const NO_PARENT = 0

/**
 * Form for a new workshop or team. The open node is preselected as its parent. `created` receives the id of
 * the chosen parent, or `NO_PARENT`.
 */
export function useNewNode(created: (parentId: number) => void) {
  const form = useFormSheet({
    name: 'new team',
    fields: (parent?: OrgNode) => ({ name: '', parentId: parent?.id || NO_PARENT, ...NEW_LOOK }),
    wrong: checkName,
    body: ({ name, parentId, ...look }): OrgNodeFields => ({
      name: name.trim(),
      parent_id: parentId || undefined,
      ...look,
    }),
    send: staffApi.createGroup,
    closed: () => created(form.fields.parentId),
    done: '创建成功',
    failed: '操作失败',
  })
  return form
}
export type NewNodeForm = ReturnType<typeof useNewNode>

/** Form to rename a workshop or team. */
export const useRenaming = () =>
  useFormSheet({
    fields: ({ name }: OrgNode) => ({ name }),
    wrong: checkName,
    body: ({ name }): Partial<OrgNodeFields> => ({ name: name.trim() }),
    change: (edit, options, { id }) => staffApi.updateGroup(id, edit, options),
    outboxDomain: 'groups.update',
    done: '修改成功',
    failed: '操作失败',
  })

export const NO_ROLE = 0
export const NO_LEADER = 0

/** Form for the name, default role and leader of a workshop or team. */
export const useNodeSettings = () =>
  useFormSheet({
    fields: ({ name, default_role, default_role_id = default_role?.id, leader_id }: OrgNode) => ({
      name,
      roleId: default_role_id ?? NO_ROLE,
      leaderId: leader_id ?? NO_LEADER,
    }),
    wrong: checkName,
    body: ({ name, roleId, leaderId }): OrgNodeSettings => ({
      name: name.trim(),
      default_role_id: roleId || null,
      leader_id: leaderId || null,
    }),
    change: (edit, options, { id }) =>
      staffApi.updateGroupSettings(id, onlyIfChanged(edit, 'leader_id'), options),
    outboxDomain: 'groups.settings',
    done: '保存成功',
    failed: '保存失败',
  })
