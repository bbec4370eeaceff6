import { staffApi } from '@/core/api/factory/people'
import type { FactoryRole, RoleFields } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { rightsOf, SECTIONS } from './roleRights'

/**
 * Each right is a separate field, so that saving changes only the rights ticked or unticked here. Rights
 * without a checkbox are included, and stay as they are.
 */
interface RoleFormFields {
  name: string
  description: string
  [right: `may ${string}`]: boolean
}

const fieldsOf = (role?: FactoryRole): RoleFormFields => {
  const rights = rightsOf(role)
  const shown = SECTIONS.flatMap(([, rows]) => rows.map(([, right]) => right))
  const keys = [...new Set([...rights, ...shown])]
  return {
    name: role?.name ?? '',
    description: role?.description ?? '',
    ...Object.fromEntries(keys.map((key) => [`may ${key}`, rights.includes(key)])),
  }
}

const rightsIn = (fields: RoleFormFields) =>
  Object.entries(fields).flatMap(([field, value]) => (value === true ? [field.slice('may '.length)] : []))

/** Form for a new role, or for changes to an existing one. */
export const useRoleForm = () =>
  useFormSheet({
    name: 'role',
    fields: fieldsOf,
    wrong: ({ name }) => ({ name: !name.trim() && '名称不能为空' }),
    body: (fields, role): RoleFields => ({
      name: fields.name.trim(),
      description: fields.description.trim(),
      permissions: rightsIn(fields),
      tarvik_permissions: role?.tarvik_permissions ?? [],
    }),
    send: staffApi.createRole,
    change: (edit, options, { id }) => staffApi.updateRole(id, edit, options),
    outboxDomain: 'roles.update',
    done: (role) => (role ? '修改成功' : '创建成功'),
    failed: '操作失败',
  })
export type RoleForm = ReturnType<typeof useRoleForm>
