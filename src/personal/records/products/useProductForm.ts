/*
 * Describes the product form to `useFormSheet`: how a product becomes editable text, which input
 * is refused, and what is sent. The same fields and checks serve adding and editing; only the
 * request and the messages differ.
 */
import { independentApi } from '@/core/api/independent'
import { weighedIn } from '@/core/format/units'
import type { IndependentProduct } from '@/core/model/independent'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { readDecimal } from '@/core/format/typedNumber'

/**
 * The price stays text while it is being edited; `body` turns it into a number.
 */
export interface ProductEntry {
  name: string
  price: string
  unit: string
  rateType: 'quantity' | 'weight'
}

/** Form for a new product or, when opened with one, for editing it. */
export const useProductForm = (saved?: (product: IndependentProduct) => void) =>
  useFormSheet({
    name: 'own product',
    // Any rate type other than 'weight', even a missing one, opens as 'quantity'.
    fields: (product?: IndependentProduct): ProductEntry => ({
      name: product?.product_name ?? '',
      price: String(product?.unit_price ?? ''),
      unit: product?.unit || '件',
      rateType: product?.piece_rate_type === 'weight' ? 'weight' : 'quantity',
    }),
    // A price of 0 is refused just like unreadable text, because both are falsy.
    wrong: ({ name, price }) => ({
      name: !name.trim() && '请输入产品名称',
      price: !readDecimal(price) && '请输入有效单价',
    }),
    // The `?? 0` only satisfies the type: a price that passes `wrong` is never null.
    body: ({ name, price, unit, rateType }) => ({
      product_name: name.trim(),
      unit: rateType === 'weight' ? weighedIn(unit) : unit.trim() || '件',
      price: readDecimal(price) ?? 0,
      piece_rate_type: rateType,
    }),
    send: independentApi.createProduct,
    change: (edit, options, { id }) => independentApi.updateProduct(id, edit, options),
    saved: (product) => product && saved?.(product),
    done: (product) => (product ? '已更新' : '添加成功'),
    failed: (product) => (product ? '保存失败，请检查后重试' : '添加失败，请检查后重试'),
  })
