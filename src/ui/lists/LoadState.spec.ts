/*
 * Checks that a list which has not been loaded yet looks like one that is loading, and that the
 * message for an empty list waits for the response.
 */
import { expect, it } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import LoadState from './LoadState.vue'
import { useOnDemand } from './useLatest'

/** What a page shows of a list before the request, while loading, and after the response. */
async function facesOf(response: () => Promise<string[] | undefined>) {
  const list = useOnDemand(response)
  const page = document.createElement('div')
  const rows = ({ data }: { data: string[] }) => data.join()
  const app = createApp({ render: () => h(LoadState<string[]>, { of: list, empty: '还没有' }, rows) })
  app.mount(page)
  // The loading state has no text of its own, so its label for screen readers is read instead.
  const face = () => page.textContent || page.querySelector('[role="status"]')?.getAttribute('aria-label')
  const faces = [face()]
  // Not awaited yet, so that the second face is taken while the request is still running.
  const loaded = list.reload()
  await nextTick()
  faces.push(face())
  await loaded
  await nextTick()
  faces.push(face())
  app.unmount()
  return faces
}

it.each([
  ['rows', async () => ['甲', '乙'], '甲,乙'],
  ['no rows', async () => [], '还没有'],
  ['nothing at all', async () => undefined, '还没有'],
  ['a failure', () => Promise.reject(new Error('网络错误')), '加载失败网络错误重新加载'],
])('shows “loading”, not “empty”, until the response with %s', async (_, response, shown) => {
  expect(await facesOf(response)).toEqual(['加载中', '加载中', shown])
})
