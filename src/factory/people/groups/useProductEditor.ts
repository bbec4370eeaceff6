import { factoryApi } from '@/core/api/factory'
import { staffApi } from '@/core/api/factory/people'
import type { WriteOptions } from '@/core/http/client'
import { readList } from '@/core/http/readList'
import type { FactoryProduct } from '@/core/model/products/products'
import type { OrgNode } from '@/core/model/people/staff'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { toast } from '@/ui/overlays/toast'

interface TeamWork {
  id: number
  name: string
  all: FactoryProduct[]
  own: number[]
  /** Lists that were sent from this form. After a lost response, they may be saved. */
  sent: number[][]
}

/**
 * Applies only the products ticked or unticked here to the service's current list, to keep other people's
 * changes.
 */
async function saveProducts(ids: number[], { quiet }: WriteOptions, { id, own, sent }: TeamWork) {
  const now = (await staffApi.getGroupProducts(id)).map((product) => product.id)
  const former = [own, ...sent]
  const kept = now.filter((each) => ids.includes(each) || !former.flat().includes(each))
  const added = ids.filter((each) => !now.includes(each) && former.some((list) => !list.includes(each)))
  sent.push(ids)
  return staffApi.setGroupProducts(id, [...kept, ...added], { quiet })
}

/** Form to choose a team's products from all products of the factory. Saving keeps changes made elsewhere. */
export function useProductEditor() {
  const form = useFormSheet({
    fields: ({ own }: TeamWork) => ({ ids: own }),
    body: ({ ids }) => ids,
    send: saveProducts,
    saved: (_, ids) => toast.success(`已保存 ${ids.length} 个产品`),
    failed: '保存失败',
  })

  let newest = 0
  /** Opens the form once both lists are loaded. Otherwise saving would remove products that weren't shown. */
  async function open({ id, name }: OrgNode) {
    const mine = ++newest
    try {
      const [all, own] = await Promise.all([
        factoryApi.products({ pageSize: 500 }),
        staffApi.getGroupProducts(id),
      ])
      if (mine !== newest) return
      form.open({
        id,
        name,
        all: readList<FactoryProduct>(all),
        own: own.map((product) => product.id),
        sent: [],
      })
    } catch {
      if (mine === newest) toast.fail('加载产品列表失败')
    }
  }
  function toggle(id: number) {
    const { ids } = form.fields
    form.fields.ids = ids.includes(id) ? ids.filter((each) => each !== id) : [...ids, id]
  }
  return { form, open, toggle }
}
