/*
 * Checks the path from a stored material through the form to a request, and which fields are
 * required.
 */
import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { Material } from '@/core/model/stock/stock'
import { materialBody, materialForm, newMaterialBody, wrongInMaterial } from './materialForm'

/**
 * The price is in cents, so 1250 appears as 12.5 in the request.
 */
const pipe: Material = {
  id: 5,
  name: '钢管',
  unit: '米',
  model: 'RC-25',
  reference_price_cents: 1250,
  parent_id: 2,
  status: 'active',
}

// Only null is left out of a new material: empty texts and a safety stock of 0 are still sent. The
// blank model is trimmed to null.
it('leaves out empty fields of a new material, but clears them in an edit', () => {
  const form = { ...materialForm(pipe), model: ' ', parent_id: null }
  expect(newMaterialBody(materialBody(form))).toEqual({
    name: '钢管',
    category: '',
    spec: '',
    unit: '米',
    safety_stock: 0,
    reference_price: 12.5,
  })
  expect(materialBody(form)).toMatchObject({ model: null, parent_id: null })
})

// `faultIn` gives undefined if no field has an error. A group skips the unit check even when it is
// new.
it('requires a unit only for a new specification', () => {
  const form = { ...materialForm(pipe), unit: '' }
  expect(faultIn(wrongInMaterial(form, false))?.marks).toEqual({ unit: { text: '请填写单位' } })
  expect(faultIn(wrongInMaterial(form, true))).toBeUndefined()
  expect(faultIn(wrongInMaterial({ ...form, mode: 'group' }, false))).toBeUndefined()
})
