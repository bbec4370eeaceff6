/*
 * Follows a validation result to the marked field: `faultIn` picks the first error, `refuse`
 * stores it in `faults`, and the mounted components show it on their row. Marks are set after
 * rendering, so the tests wait for `nextTick` before they look for one. Typing clears a mark at
 * once.
 */
import { createApp, h, nextTick, reactive, shallowRef } from 'vue'
import { expect, it } from 'vitest'
import TextField from '../fields/TextField.vue'
import EntryLines from './EntryLines.vue'
import { faultIn, type FieldFaults, useFaults } from './faults'

interface Order {
  partner: string
  lines: { quantity: string; unit: string }[]
}

it.each<[Parameters<typeof faultIn<Order>>[0], string | undefined, FieldFaults<Order> | undefined]>([
  [undefined, undefined, undefined],
  ['网络错误', '网络错误', {}],
  [{ partner: false, lines: [{ quantity: '' }] }, undefined, undefined],
  [{ partner: '请选择客户', lines: '没有明细' }, '请选择客户', { partner: { text: '请选择客户' } }],
  [
    { partner: false, lines: [{ quantity: false }, { quantity: '没有数量', unit: '没有单位' }] },
    '没有数量',
    { lines: { 1: { quantity: { text: '没有数量' } } } },
  ],
])('for the validation result %j, reports %s and marks its field', (wrong, text, marks) => {
  const fault = faultIn<Order>(wrong)
  expect([fault?.text, fault?.marks]).toEqual([text, marks])
})

it('doesn’t compile a validation that names an unknown field', () => {
  // At run time the empty partner gives `{ lines: [] }`, which holds no error, so `refuse` returns
  // false. What matters is that the misspelt `quantty` is a type error.
  const wrong = ({ partner, lines }: Order) =>
    partner ? '没有明细' : { lines: lines.map(() => ({ unit: false, quantty: '没有数量' })) }
  // @ts-expect-error The types find the slip.
  expect(useFaults<Order>().refuse(wrong({ partner: '', lines: [] }))).toBe(false)
})

it('marks and focuses a faulty field until the user types in it', async () => {
  const { faults, refuse } = useFaults<Order>()
  const typed = shallowRef('')
  const isShown = shallowRef(true)
  // Outside the document, the input could not take the focus.
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(
    () =>
      isShown.value &&
      h(TextField, {
        label: '客户',
        modelValue: typed.value,
        'onUpdate:modelValue': (text: string) => (typed.value = text),
        fault: faults.value.partner,
      }),
  )
  app.mount(host)
  const input = () => host.querySelector('input')!
  const marked = () => [
    host.querySelector<HTMLElement>('.row')!.dataset.faulty,
    input().getAttribute('aria-invalid'),
  ]
  // The second submit has the same error again.
  for (const _ of [1, 2]) {
    // Each call makes a new fault object, which triggers the watcher although the text is the
    // same.
    expect(refuse({ partner: '请选择客户' })).toBe(true)
    await nextTick()
    expect([...marked(), document.activeElement]).toEqual(['请选择客户', 'true', input()])
    input().value = '东方制衣'
    input().dispatchEvent(new Event('input', { bubbles: true }))
    expect(marked()).toEqual([undefined, null])
  }
  // Showing the field again mounts it anew with the same fault object, whose text was emptied by
  // the typing.
  for (const shown of [false, true]) {
    isShown.value = shown
    await nextTick()
  }
  expect(marked()).toEqual([undefined, null])
  expect(refuse({ partner: '请选择客户' })).toBe(true)
  // No render comes between the two calls, so the field sees only the second result, without a
  // fault.
  expect(refuse({ partner: false })).toBe(false)
  await nextTick()
  expect(marked()).toEqual([undefined, null])
  app.unmount()
})

it('keeps each fault with its line when a line above is removed', async () => {
  const { faults, refuse } = useFaults<Order>()
  const lines = reactive(['1', '', '3'].map((quantity) => ({ quantity, unit: '' })))
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(() =>
    h(
      EntryLines<(typeof lines)[number]>,
      { noun: '货物', createLine: () => lines[0]!, modelValue: lines, faults: faults.value.lines },
      {
        default: ({ line, faults }: { line: (typeof lines)[number]; faults: FieldFaults<typeof line> }) =>
          h(TextField, { label: '数量', modelValue: line.quantity, fault: faults.quantity }),
      },
    ),
  )
  app.mount(host)
  const marked = () => [...host.querySelectorAll<HTMLElement>('.row')].map(({ dataset }) => dataset.faulty)
  refuse({ lines: lines.map(({ quantity }) => ({ quantity: !quantity && '请输入数量' })) })
  await nextTick()
  expect(marked()).toEqual([undefined, '请输入数量', undefined])
  // The faulty line moves from index 1 to 0 while `faults` still names 1, so the mark has to
  // follow the line, not the index.
  lines.splice(0, 1)
  await nextTick()
  expect(marked()).toEqual(['请输入数量', undefined])
  lines.splice(0, 1)
  await nextTick()
  expect(marked()).toEqual([undefined])
  app.unmount()
})
