/*
 * Mounts a list of 2000 rows of equal height and scrolls it by simulated positions, since the test
 * sets the layout values itself. After each scroll it checks that the drawn rows cover the window
 * and that, with the omitted heights, they add up to the full list.
 */
import { expect, it } from 'vitest'
import { createApp, defineComponent, h, nextTick, shallowReactive, useTemplateRef } from 'vue'
import { useRowsInSight } from './useRowsInSight'

const HEIGHT = 50

it('draws only the rows near the window, and keeps the height of the others', async () => {
  let scrolled = 0
  let sight!: ReturnType<typeof useRowsInSight<number>>
  const state = shallowReactive({ rows: Array.from({ length: 2000 }, (_, row) => row) })
  const List = defineComponent(() => {
    sight = useRowsInSight(() => state.rows, useTemplateRef<HTMLElement>('list'))
    return () =>
      h(
        'div',
        { ref: 'list' },
        sight.value.rows.map((row) => h('p', { key: row }, row)),
      )
  })
  const page = document.body.appendChild(document.createElement('div'))
  // Without a row height, `look` would return early and the first row would stay 0.
  Object.defineProperty(HTMLElement.prototype, 'offsetHeight', { configurable: true, value: HEIGHT })
  Element.prototype.getBoundingClientRect = () => ({ top: (sight?.value.above ?? 0) - scrolled }) as DOMRect
  createApp(List).mount(page)

  async function look(top: number) {
    scrolled = top
    // This event doesn't bubble; the listener on the document gets it because it captures.
    page.dispatchEvent(new Event('scroll'))
    await nextTick()
    const { first, rows, above, below } = sight.value
    expect(above + rows.length * HEIGHT + below).toBe(state.rows.length * HEIGHT)
    return { first, last: first + rows.length - 1 }
  }
  for (const top of [0, 30_000, 2000 * HEIGHT - window.innerHeight, 400]) {
    const { first, last } = await look(top)
    expect(first * HEIGHT).toBeLessThanOrEqual(top)
    expect((last + 1) * HEIGHT).toBeGreaterThanOrEqual(top + window.innerHeight)
    expect(last - first).toBeLessThan(80)
  }
  await look(90_000)
  // The remembered first row is now far beyond the end; it is limited to 0, so the five rows are
  // drawn.
  state.rows = state.rows.slice(0, 5)
  expect(await look(0)).toEqual({ first: 0, last: 4 })
})
