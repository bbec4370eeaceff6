import type { OrgNode, StaffMember } from '@/core/model/people/staff'
import type { TreeNode } from '@/ui/lists/TreeView.vue'
import { iconOf } from './nodeLooks'

/** Actions on a workshop or team. */
export type NodeAct = 'branch' | 'rename' | 'products' | 'settings' | 'delete' | 'add' | 'lend'

/** A node with its sub-nodes and people. The root, which is the whole factory, has no id. */
export interface NodeView {
  current: Omit<OrgNode, 'id'> & { id?: number }
  departments: OrgNode[]
  personnel: StaffMember[]
}

/** Title of the org chart, and the name of its root: the whole factory. */
export const ROOT = '组织架构'

/** `children` holds both sub-nodes and people, whose ids may coincide. */
const subNodes = ({ children = [] }: OrgNode) => children.filter((child) => !child.isWorker && child.id)
const workers = ({ children = [] }: OrgNode) => children.filter((child) => child.isWorker)

/** Workshops and teams for a tree view, without their people. */
export const treeOf = (nodes: OrgNode[]): TreeNode[] =>
  nodes.map((node) => {
    const below = subNodes(node)
    return {
      id: node.id,
      name: node.name,
      icon: iconOf(node),
      note: below.length ? `${below.length} 组` : `${workers(node).length} 人`,
      children: treeOf(below),
    }
  })

/** The whole factory as a node, with the workshops in it. */
export const rootView = (nodes: OrgNode[]): NodeView => ({
  current: { name: ROOT, icon: '\u{1F3ED}', icon_color: 'c-blue', level: 0 },
  departments: nodes.map((node) => ({
    id: node.id,
    name: node.name,
    icon: node.icon,
    icon_color: node.icon_color,
    default_role: node.default_role,
    child_count: subNodes(node).length,
    member_count: workers(node).length,
  })),
  personnel: [],
})

/** Confirmation text that says what is deleted with a node and what is kept. */
export function deletionWarning({ name, child_count, member_count }: OrgNode) {
  const counts = [
    child_count === undefined ? '' : `下级组织约 ${child_count} 个，`,
    member_count === undefined ? '' : `直属约 ${member_count} 人。`,
  ].join('')
  return [
    `将删除「${name}」及其所有下级组织（${counts}）。`,
    '',
    '• 组织架构本身删除后不可恢复',
    '• 人员不会开除，会变为本厂「未分组」',
    '• 已产生的报工、产量、应发工资按「人+工厂」保留，不会因删车间而清零',
    '• 以后按车间筛查历史时，该车间名称将不再可用',
    '',
    '请确认不是误点。',
  ].join('\n')
}
