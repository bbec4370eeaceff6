import { computed, reactive } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { readList } from '@/core/http/readList'
import type { Material } from '@/core/model/stock/stock'
import { useFactoryStore } from '@/core/stores/factory'
import { confirmed } from '@/ui/forms/ask'
import { useLatest } from '@/ui/lists/useLatest'

/** Normalized for comparison: "30 × 30" equals "30x30", also in full-width characters. */
const normalized = (name: string) =>
  name.normalize('NFKC').toLowerCase().replace(/×/g, 'x').replace(/\s/g, '')
const pairsOf = (name: string) => Array.from(name.slice(1), (letter, place) => name[place]! + letter)

/** Up to five names that are similar to the typed one, the most similar first. */
export function closeNames(typed: string, names: string[]): string[] {
  const wanted = normalized(typed)
  const pairs = pairsOf(wanted)
  const likeness = (name: string) => {
    const known = normalized(name)
    if (known.includes(wanted) || wanted.includes(known)) return 1
    return pairs.filter((pair) => known.includes(pair)).length / pairs.length
  }
  return [...new Set(names)]
    .map((name) => ({ name, like: wanted ? likeness(name) : 0 }))
    .filter(({ like }) => like >= 0.5)
    .sort((one, other) => other.like - one.like)
    .slice(0, 5)
    .map(({ name }) => name)
}

/**
 * Checks the product name of a sale, because stock is only reduced if it matches exactly. If it doesn't,
 * `unknown` contains the name and similar ones, and `isMeant` asks for confirmation if there are any similar
 * names.
 */
export function useProductNameCheck(typed: () => string) {
  const factory = useFactoryStore()
  const materials = useLatest(
    () => Boolean(typed()) || undefined,
    async () => readList<Material>(await factoryApi.materials()),
  )
  const unknown = computed(() => {
    const name = typed()
    const goods = [...factory.productList, ...(materials.data ?? [])].map((item) => item.name)
    // No name counts as unknown until products and materials are loaded.
    if (!name || !materials.data || !factory.productList.length || goods.includes(name)) return undefined
    return { name, close: closeNames(name, goods) }
  })
  async function isMeant(): Promise<boolean> {
    const { name, close = [] } = unknown.value ?? {}
    if (!close.length) return true
    return confirmed({
      title: `没有叫「${name}」的产品`,
      message: `相近的有：${close.join('、')}。\n按「${name}」录入只记账，不减库存。`,
      confirm: '照样录入',
      cancel: '改品名',
    })
  }
  return reactive({ unknown, isMeant })
}
