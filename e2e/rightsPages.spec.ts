import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { BASIC_RIGHTS, type Right, RIGHTS, ROLE_RIGHTS, splitWords } from '../src/core/model/people/rights'
import { people, useApp } from './support'

const app = useApp()

/** Each right with the pages that it opens. */
const OPENED = (Object.keys(RIGHTS) as Right[])
  .filter((right) => !(right in BASIC_RIGHTS))
  .map((right) => {
    const { implies = [], means = [] } = RIGHTS[right]
    const pages = [right, ...implies, ...means].flatMap((each) => splitWords(RIGHTS[each as Right].pages))
    return { right, pages: [...new Set(pages)] }
  })
  .filter(({ pages }) => pages.length)

interface Person {
  id: number
  phone: string
  factory_role: string
}
/**
 * Grants this right in addition to those of the position, and removes the one granted before. Rights that
 * belong to roles are granted by a role.
 */
async function setOnlyRight({ id }: Person, right: Right) {
  const isOfRole = right in ROLE_RIGHTS
  const role = isOfRole
    ? await app.request<{ id: number }>(people.boss, '/factory/roles', {
        name: right,
        permissions: [right],
      })
    : { id: null }
  await app.request(people.boss, `/factory/roles/users/${id}`, { role_id: role.id }, 'PUT')
  await app.request(people.boss, `/factory/permissions/${id}`, { permissions: isOfRole ? [] : [right] })
}

/** Opens a page with its tabs, and returns the requests that the service refused. */
async function findRefused(page: Page, path: string) {
  const refused: string[] = []
  const listen = (response: { status(): number; url(): string }) =>
    void (response.status() === 403 && refused.push(response.url().replace(`${app.url}/api`, '')))
  page.on('response', listen)
  await page.goto(`${app.url}/factory/${path}`, { waitUntil: 'networkidle' })
  const { pathname } = new URL(page.url())
  if (pathname !== `/factory/${path}`) refused.push(`sent to ${pathname}`)
  for (const tab of await page.getByRole('tablist').first().getByRole('tab').all()) {
    await tab.click()
    await page.waitForLoadState('networkidle')
  }
  page.off('response', listen)
  // The open page would send further requests after the person gets another right.
  await page.goto('about:blank')
  return refused
}

it('opens the pages of each right, without any refused request', { timeout: 300_000 }, async () => {
  const { list } = await app.request<{ list: Person[] }>(people.boss, '/factory/staff?pageSize=100')
  const workers = list.filter(({ factory_role, phone }) => factory_role === 'worker' && phone).slice(0, 6)
  const waiting = [...OPENED]
  const refused: string[] = []
  await Promise.all(
    workers.map(async (worker, place) => {
      const page = await app.open('/factory/mine', { as: worker.phone, width: place % 2 ? 390 : 1280 })
      for (let next = waiting.shift(); next; next = waiting.shift()) {
        await setOnlyRight(worker, next.right)
        for (const path of next.pages)
          for (const request of await findRefused(page, path))
            refused.push(`${next.right} ${path}: ${request}`)
      }
    }),
  )
  expect(refused).toEqual([])
})
