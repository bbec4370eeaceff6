/*
 * Sets up the form sheet for adding a product and hands the created one to the caller's `added`.
 */
import { independentApi } from '@/core/api/independent'
import type { IndependentProduct } from '@/core/records/independent'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { readDecimal } from '../typedNumber'

/** A product that the list lacks, added on the spot. */
export const useNewProduct = (added: (product: IndependentProduct) => void) =>
  useFormSheet({
    fields: () => ({ name: '', price: '', unit: '件', rateType: 'quantity' as 'quantity' | 'weight' }),
    // The name is checked first, so only one message appears at a time. A price of 0 fails like an
    // unreadable one.
    wrong: ({ name, price }) =>
      (!name.trim() && '请输入产品名称') || (!readDecimal(price) && '请输入有效单价'),
    body: ({ name, price, unit, rateType }) => ({
      product_name: name.trim(),
      unit: unit.trim() || '件',
      price: readDecimal(price) ?? 0,
      piece_rate_type: rateType,
    }),
    send: independentApi.createProduct,
    // `added` is skipped if the answer holds no product.
    saved: (product) => product && added(product),
    failed: '添加失败',
  })
