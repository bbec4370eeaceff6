import { reactive, ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import type { IndependentProduct } from '@/core/records/independent'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { readDecimal } from '../typedNumber'

const blankProduct = () => ({
  name: '',
  price: '',
  unit: '件',
  rateType: 'quantity' as 'quantity' | 'weight',
})

/** A product that the list lacks, added on the spot. */
export function useNewProduct(added: (product: IndependentProduct) => void) {
  const fields = reactive(blankProduct())
  const showsForm = ref(false)
  const { busy, submit } = useSubmit()
  const key = useWriteKey()

  const handlePickerAdd = () =>
    submit({
      checks: [
        () => !fields.name.trim() && '请输入产品名称',
        () => !readDecimal(fields.price) && '请输入有效单价',
      ],
      body: () => ({
        product_name: fields.name.trim(),
        unit: fields.unit.trim() || '件',
        price: readDecimal(fields.price) ?? 0,
        piece_rate_type: fields.rateType,
      }),
      key,
      send: (body, idempotencyKey) => independentApi.createProduct(body, { idempotencyKey }),
      close() {
        Object.assign(fields, blankProduct())
        showsForm.value = false
      },
      saved: (product) => product && added(product),
      failed: '添加失败',
    })

  return reactive({ fields, showsForm, busy, handlePickerAdd })
}
