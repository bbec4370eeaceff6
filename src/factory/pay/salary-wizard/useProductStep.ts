/*
 * Loads the factory's products, leaves out the inactive ones and keeps the chosen ids, from which
 * both lists of chosen products are computed. Toggling, the form and the templates all change
 * these ids. The form and the templates go through `addAndSelect`, which also puts a new product
 * in the loaded list, because an id without a loaded product yields nothing in either computed
 * list. Choosing by toggle also loads the product's materials, from which `calcMaterialCost` sums
 * its cost.
 */
import { computed, reactive, ref } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { readTyped } from '@/core/format/typedNumber'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { RecipeLine } from '@/core/model/products/recipes'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { useLatest } from '@/ui/lists/useLatest'
import { saveOneByOne } from './saveOneByOne'

const TEMPLATES = {
  assembly: {
    names: ['组装线A', '零件B', '辅料C'],
    specification: '组装型产品',
    product_type: 'finished',
  },
  disassembly: {
    names: ['拆解源', '产出件X', '产出件Y'],
    specification: '拆解型产品',
    product_type: 'semi_finished',
  },
}
/** Kinds of production for which the wizard can create the usual products. */
export type Template = keyof typeof TEMPLATES

/** The wizard's first step: chooses or creates the products. */
export function useProductStep() {
  const products = useLatest(
    async () =>
      readList<FactoryProduct>(await factoryApi.products()).filter(({ status }) => status !== 'inactive'),
    ['product'],
  )
  const selectedProductIds = ref<number[]>([])
  // Follows the order of the loaded list, while `productsInOrderChosen` follows the order of the
  // ids. With 4 and 9 loaded in that order and 9 chosen before 4, this gives 4, 9 and the other
  // gives 9, 4.
  const selectedProducts = computed(() =>
    (products.data ?? []).filter(({ id }) => selectedProductIds.value.includes(id)),
  )
  const productsInOrderChosen = computed(() =>
    selectedProductIds.value.flatMap((id) => products.data?.find((product) => product.id === id) ?? []),
  )
  const productMaterials = reactive<Record<number, RecipeLine[]>>({})

  async function fetchProductMaterials(id: number) {
    // A failed request is read as an empty list, so `toggleProduct`, which doesn't wait for it,
    // causes no unhandled rejection.
    const response = await factoryApi.productBomMaterials(id).catch(() => [])
    productMaterials[id] = readList(response)
  }
  // Costs 0 until the materials are loaded. A missing or unreadable price or quantity also counts
  // as 0: lines of 2.5 × 4 and '' × 3 add up to 10.
  const calcMaterialCost = (id: number) =>
    (productMaterials[id] ?? []).reduce(
      (sum, { unit_price, quantity }) => sum + (Number(unit_price) || 0) * (Number(quantity) || 0),
      0,
    )

  function toggleProduct(id: number) {
    const at = selectedProductIds.value.indexOf(id)
    // The materials stay in `productMaterials`, and are requested again when the product is chosen
    // again.
    if (at >= 0) return void selectedProductIds.value.splice(at, 1)
    selectedProductIds.value.push(id)
    void fetchProductMaterials(id)
  }
  function addAndSelect(product?: FactoryProduct | null) {
    if (!product?.id) return
    if (!products.data?.some(({ id }) => id === product.id))
      products.data = [...(products.data ?? []), product]
    if (!selectedProductIds.value.includes(product.id)) selectedProductIds.value.push(product.id)
  }

  const productForm = useFormSheet({
    name: 'product to pay for',
    fields: () => ({ name: '', specification: '', unit: '个', unit_price: '' }),
    wrong: ({ name, unit, unit_price }) => ({
      name: !name.trim() && '请输入产品名称',
      unit: !unit.trim() && '请填写单位',
      unit_price: Number.isNaN(readTyped(unit_price)) && '默认单价须为数字',
    }),
    body: ({ name, specification, unit, unit_price }) => ({
      name: name.trim(),
      specification: specification.trim(),
      unit: unit.trim(),
      unit_price: readTyped(unit_price),
      product_type: 'finished',
    }),
    send: factoryApi.addProduct,
    saved: addAndSelect,
    done: '已添加',
    failed: '添加失败',
  })

  const { busy, submit } = useSubmit()
  const key = useWriteKey()
  /** Chooses a template's products, and creates those that the factory doesn't have. */
  const applyTemplate = (kind: Template) =>
    submit({
      body: () => TEMPLATES[kind],
      key,
      send: ({ names, ...rest }, options) =>
        saveOneByOne(names, options, async (name, options) => {
          // Looked up when this name's turn comes, so a product that an earlier run already added
          // to the list is chosen and not created twice.
          const known = products.data?.find((product) => product.name === name)
          const product = { name, ...rest, unit: '个', unit_price: 0 }
          addAndSelect(known ?? (await factoryApi.addProduct(product, options)))
        }),
    })

  return reactive({
    products,
    selectedProductIds,
    selectedProducts,
    productsInOrderChosen,
    productMaterials,
    calcMaterialCost,
    toggleProduct,
    productForm,
    applyTemplate,
    applying: busy,
  })
}
export type ProductStep = ReturnType<typeof useProductStep>
