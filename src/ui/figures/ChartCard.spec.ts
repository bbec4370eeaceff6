/*
 * Mounts the card on an element outside the document and compares the texts it renders: the shares
 * of a doughnut's slices, the rows of the table, and the notice that takes the canvas's place when
 * there are no figures.
 */
import { expect, it } from 'vitest'
import { createApp, h } from 'vue'
import ChartCard from './ChartCard.vue'

function show(props: InstanceType<typeof ChartCard>['$props']) {
  const page = document.createElement('div')
  createApp({ render: () => h(ChartCard, props) }).mount(page)
  const texts = (selector: string) => [...page.querySelectorAll(selector)].map((each) => each.textContent)
  return { page, texts }
}

// The first slices add up to 400, so 300 is 75%. With a total of zero, a plain division would give
// NaN instead of "0%".
it.each([
  [
    [300, 100, 0],
    ['75%', '25%', '0%'],
  ],
  [
    [0, 0, 0],
    ['0%', '0%', '0%'],
  ],
])('shows for slices of %j the shares %j', (values, shares) => {
  const { texts } = show({
    title: '成本构成',
    kind: 'doughnut',
    labels: ['人工', '材料', '水电'],
    series: [{ label: '成本', values }],
  })
  expect(texts('li small')).toEqual(shares)
})

it('shows every drawn figure in the table too', () => {
  const { texts } = show({
    title: '收入与成本',
    labels: ['11月', '12月'],
    series: [
      { label: '收入', values: [171000, 186400.5] },
      { label: '成本', values: [128000] },
    ],
    format: (value) => `${value}元`,
  })
  // A row's text joins its cells without spaces. The second series has no value for "12月", so its
  // cell is "-" and not "undefined元".
  expect(texts('tr')).toEqual(['收入成本', '11月171000元128000元', '12月186400.5元-'])
})

it('draws nothing without figures, and shows that there are none', () => {
  const { page, texts } = show({ title: '产量', labels: [], series: [] })
  expect([texts('p'), page.querySelector('canvas')]).toEqual([['暂无数据'], null])
})
