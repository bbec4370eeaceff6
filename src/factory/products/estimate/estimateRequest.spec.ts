/*
 * Checks the three forms that a request can take: quantities, percentages, or a template. Whole
 * requests are compared, so a superfluous value fails a test just like a missing one.
 */
import { expect, it } from 'vitest'
import { blankInput, blankOutput, estimateRequest, exampleEstimate } from './estimateRequest'

it('sends by-products separately, and no empty rows', () => {
  const form = exampleEstimate()
  // This row has a name but no quantity, and the quantity alone decides whether it is sent.
  form.outputs.push(blankOutput('空'))
  form.inputs.push(blankInput())
  expect(estimateRequest(form)).toEqual({
    input_quantity: '4.87',
    input_unit: '吨',
    mode: 'quantity',
    inputs: [{ name: '原木', quantity: '4.87', unit: '吨' }],
    outputs: [{ name: '条子', quantity: '3.247', unit: '吨', kind: 'main' }],
    byproducts: [
      { name: '锯末', quantity: '0.974', unit: '吨' },
      { name: '次品', quantity: '0.649', unit: '吨' },
    ],
  })
})

it('sends percentages with a base output, or only the id of a template', () => {
  // An empty unit is left out of the request rather than sent as an empty string.
  const form = { ...exampleEstimate(), mode: 'percentage' as const, inputUnit: '' }
  // In this mode the percentage decides whether an input is sent, so its quantity may stay empty.
  form.inputs = [{ ...blankInput('原木'), percent: '100' }]
  form.outputs = form.outputs.slice(0, 1)
  form.baseOutput = { quantity: '2', unit: '' }
  expect(estimateRequest(form)).toEqual({
    input_quantity: '4.87',
    mode: 'percentage',
    inputs: [{ name: '原木', percent: '100' }],
    outputs: [{ name: '条子', quantity: '3.247', unit: '吨', kind: 'main' }],
    base_output_quantity: '2',
  })
  // The rows and the mode are still in the form, but a template takes precedence over them.
  expect(estimateRequest({ ...form, templateId: '12' })).toEqual({ input_quantity: '4.87', template_id: 12 })
  expect(estimateRequest({ ...form, templateId: '甲' })).toEqual({
    input_quantity: '4.87',
    template_id: null,
  })
})
