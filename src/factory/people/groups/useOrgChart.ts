import { computed, reactive, ref, watch } from 'vue'
import { staffApi } from '@/core/api/factory/people'
import { isRejection } from '@/core/http/errors'
import { pathTo, type TreeNode } from '@/ui/lists/TreeView.vue'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { type NodeView, rootView, treeOf } from './orgChart'

/**
 * The org chart and the opened node. Once the chart is loaded, the first workshop is opened; `openedId` is
 * undefined for the whole factory.
 */
export function useOrgChart() {
  const tree = useRows(() => staffApi.getGroupTree(), ['staff'])
  const nodes = computed(() => treeOf(tree.data ?? []))
  const openedId = ref<TreeNode['id']>()
  const path = computed(() => pathTo(nodes.value, openedId.value))

  /** Whether to open the first workshop when the tree is loaded. */
  let opensFirst = true
  watch(nodes, (now, before) => {
    if (opensFirst && now.length) {
      openedId.value = now[0]!.id
      opensFirst = false
    } else if (openedId.value && !path.value.length) {
      // The node was deleted: opens its closest parent that still exists.
      const way = pathTo(before, openedId.value).reverse()
      openedId.value = way.find(({ id }) => pathTo(now, id).length)?.id
    }
  })

  const opened = useLatest(
    openedId,
    (id): Promise<NodeView> =>
      staffApi.getNodeChildren(id).catch((failure: unknown) => {
        // The node was deleted elsewhere. Reloading the tree opens its parent.
        if (isRejection(failure)) void tree.reload()
        throw failure
      }),
    ['staff'],
  )
  const products = useRows(openedId, (id) => staffApi.getGroupProducts(id), ['staff', 'product'])
  /** Loading state and data of the opened node or the root. */
  const shown = computed(() =>
    openedId.value ? opened : { ...tree, data: tree.data && rootView(tree.data), reload: tree.reload },
  )
  return reactive({
    tree,
    nodes,
    openedId,
    path,
    shown,
    products,
    /** Opens the first workshop again when the tree is reloaded. */
    startAgain: () => (opensFirst = true),
  })
}
