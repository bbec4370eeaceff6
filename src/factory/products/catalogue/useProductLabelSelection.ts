/*
 * Keeps a set of chosen ids and derives the rest from it and the current list: the count, the
 * labels, and whether there is anything to print. Changes go through `select`, which replaces the
 * whole set.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { FactoryProduct } from '@/core/model/products/products'
import { toast } from '@/ui/overlays/toast'
import type { QrLabelItem } from '../labels/labels'
import { isActive } from './productFacts'

/**
 * Selects the products whose labels are printed; without a selection, all active products in the list. A
 * change of `filter` clears the selection.
 */
export function useProductLabelSelection(list: () => FactoryProduct[], filter: () => unknown) {
  const showLabelPrint = ref(false)
  // A shallow ref reacts only to a new value, so the set has to be replaced; adding an id to it
  // would update nothing.
  const selectedIds = shallowRef<ReadonlySet<number>>(new Set())
  const selectable = computed(() => list().filter(isActive))
  // An id stays in the set when its product leaves the list or is deleted, but it is neither
  // counted nor printed.
  const selected = computed(() => selectable.value.filter(({ id }) => selectedIds.value.has(id)))
  const labelItems = computed(() =>
    (selected.value.length ? selected : selectable).value.map(({ id, name, specification }): QrLabelItem => ({
      kind: 'product',
      id,
      title: name || '产品',
      subtitle: specification ?? '',
    })),
  )
  const select = (products: FactoryProduct[]) => (selectedIds.value = new Set(products.map(({ id }) => id)))
  watch(filter, () => select([]))

  return {
    showLabelPrint,
    selectedIds,
    selectedCount: computed(() => selected.value.length),
    labelItems,
    select,
    toggleSelect(product: FactoryProduct) {
      // Built from the list, so this also drops ids that are no longer in it.
      const others = list().filter(({ id }) => id !== product.id && selectedIds.value.has(id))
      select(selectedIds.value.has(product.id) ? others : [...others, product])
    },
    openLabels() {
      if (labelItems.value.length) showLabelPrint.value = true
      else toast.info('当前列表没有可打印的产品')
    },
  }
}
