import { computed, reactive, ref, watch } from 'vue'
import { staffApi } from '@/core/api/factory/people'
import { isRejection } from '@/core/http/errors'
import { pathTo, type TreeNode } from '@/ui/lists/TreeView.vue'
import { useLatest, useRows } from '@/ui/lists/useLatest'
import { type NodeView, rootView, treeOf } from './orgChart'

/** The factory's workshops and teams, and the one that is open; none is the whole factory. */
export function useOrgChart() {
  const tree = useRows(() => staffApi.getGroupTree(), ['staff'])
  const nodes = computed(() => treeOf(tree.data ?? []))
  const openedId = ref<TreeNode['id']>()
  const path = computed(() => pathTo(nodes.value, openedId.value))

  /** The tree opens on its first workshop. */
  let opensFirst = true
  watch(nodes, (now, before) => {
    if (opensFirst && now.length) {
      openedId.value = now[0]!.id
      opensFirst = false
    } else if (openedId.value && !path.value.length) {
      // It is gone: what it belonged to is shown in its place.
      const way = pathTo(before, openedId.value).reverse()
      openedId.value = way.find(({ id }) => pathTo(now, id).length)?.id
    }
  })

  const opened = useLatest(
    openedId,
    (id): Promise<NodeView> =>
      staffApi.getNodeChildren(id).catch((failure: unknown) => {
        // Deleted elsewhere: the tree knows what it belonged to.
        if (isRejection(failure)) void tree.reload()
        throw failure
      }),
    ['staff'],
  )
  const products = useRows(openedId, (id) => staffApi.getGroupProducts(id), ['staff', 'product'])
  /** The opened node, or the root, as far as it has come. */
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
    /** The next tree opens on its first workshop again. */
    startAgain: () => (opensFirst = true),
  })
}
