import type { RecipeEstimateRequest } from '@/core/model/products/recipes'

/** Input for a line of a recipe. The service parses the numbers. */
interface InputRow {
  name: string
  quantity: string
  percent: string
  unit: string
}
interface OutputRow {
  name: string
  quantity: string
  unit: string
  kind: 'main' | 'by'
}

interface EstimateForm {
  mode: 'quantity' | 'percentage'
  templateId: string
  inputs: InputRow[]
  outputs: OutputRow[]
  baseOutput: { quantity: string; unit: string }
  inputQuantity: string
  inputUnit: string
}

export const blankInput = (name = ''): InputRow => ({ name, quantity: '', percent: '', unit: '吨' })
export const blankOutput = (name = ''): OutputRow => ({ name, quantity: '', unit: '吨', kind: 'main' })

/** Initial form values: a named material and output without quantities. */
export const blankEstimate = (): EstimateForm => ({
  mode: 'quantity',
  templateId: '',
  inputs: [blankInput('原木')],
  outputs: [blankOutput('条子')],
  baseOutput: { quantity: '', unit: '吨' },
  inputQuantity: '',
  inputUnit: '吨',
})

/** Form values of an example with by-products. */
export const exampleEstimate = (): EstimateForm => ({
  ...blankEstimate(),
  inputs: [{ ...blankInput('原木'), quantity: '4.87' }],
  outputs: [
    { ...blankOutput('条子'), quantity: '3.247' },
    { ...blankOutput('锯末'), quantity: '0.974', kind: 'by' },
    { ...blankOutput('次品'), quantity: '0.649', kind: 'by' },
  ],
  inputQuantity: '4.87',
})

const unitOf = (unit: string, name = 'unit') => (unit ? { [name]: unit } : {})
const amountOf = ({ name, quantity, unit }: Pick<OutputRow, 'name' | 'quantity' | 'unit'>) => ({
  name,
  quantity,
  ...unitOf(unit),
})
const filled = <Row extends { quantity: string }>(rows: Row[]) =>
  rows.filter(({ quantity }) => quantity !== '')

/**
 * Request with either the id of a template or the entered rows, without empty ones. In percentage mode, all
 * outputs are sent as main products.
 */
export function estimateRequest(form: EstimateForm): RecipeEstimateRequest {
  const { mode, templateId, inputs, outputs, baseOutput, inputQuantity, inputUnit } = form
  const input = { input_quantity: inputQuantity, ...unitOf(inputUnit, 'input_unit') }
  if (templateId.trim()) return { ...input, template_id: Number(templateId) || null }
  const main = (row: OutputRow) => ({ ...amountOf(row), kind: 'main' as const })
  if (mode === 'percentage')
    return {
      ...input,
      mode,
      inputs: inputs.filter(({ percent }) => percent !== '').map(({ name, percent }) => ({ name, percent })),
      outputs: filled(outputs).map(main),
      base_output_quantity: baseOutput.quantity,
      ...unitOf(baseOutput.unit, 'base_output_unit'),
    }
  return {
    ...input,
    mode,
    inputs: filled(inputs).map(amountOf),
    outputs: filled(outputs)
      .filter(({ kind }) => kind === 'main')
      .map(main),
    byproducts: filled(outputs)
      .filter(({ kind }) => kind === 'by')
      .map(amountOf),
  }
}
