import { factoryApi } from '@/core/api/factory'
import { ApiError } from '@/core/http/errors'
import type { FactoryProduct } from '@/core/records/production'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { bodyOfEdit, editOf, followProduct, wrongInEdit } from './productEdit'

/** Changes a product where it stands in the catalogue, one at a time. */
export function useProductEdit() {
  const edit = useFormSheet({
    fields: editOf,
    wrong: wrongInEdit,
    body: bodyOfEdit,
    send: (body, options, { id }: FactoryProduct) =>
      factoryApi.updateProduct(id, body, options).catch((failure: unknown) => {
        const now = failure instanceof ApiError && failure.conflict?.server
        if (now && edit.subject.id === id) followProduct(edit.fields, now as unknown as FactoryProduct)
        throw failure
      }),
    done: '已保存',
    failed: '保存失败',
  })
  return edit
}
