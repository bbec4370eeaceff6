import { expect, it } from 'vitest'
import { faultIn } from '@/ui/forms/faults'
import type { Material } from '@/core/model/stock/stock'
import { materialBody, materialForm, newMaterialBody, wrongInMaterial } from './materialForm'

const pipe: Material = {
  id: 5,
  name: '钢管',
  unit: '米',
  model: 'RC-25',
  reference_price_cents: 1250,
  parent_id: 2,
  status: 'active',
}

it('a new material leaves out what it doesn’t have, an edit empties it', () => {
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

it('asks for the unit of what stock will be booked on', () => {
  const form = { ...materialForm(pipe), unit: '' }
  expect(faultIn(wrongInMaterial(form, false))?.marks).toEqual({ unit: { text: '请填写单位' } })
  expect(faultIn(wrongInMaterial(form, true))).toBeUndefined()
  expect(faultIn(wrongInMaterial({ ...form, mode: 'group' }, false))).toBeUndefined()
})
