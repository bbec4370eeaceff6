import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import type { BookkeepingCategory } from '../src/core/model/bookkeeping'
import { button, people, useApp } from './support'

const app = useApp()

const categoryNames = async () =>
  (await app.ask<BookkeepingCategory[]>(people.worker, '/bookkeeping/categories'))
    .filter(({ type }) => type === 'expense')
    .map(({ name }) => name)

/** A finger rests for a moment, then pushes. */
async function drag(page: Page, name: string, by: number) {
  const box = (await page.getByRole('listitem').filter({ hasText: name }).boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: at === undefined ? [] : [{ x, y: at }] })
  await touch('touchStart', y)
  await new Promise((resolve) => setTimeout(resolve, 300))
  for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', y + by * part)
  await touch('touchEnd')
}

it('a finger puts the categories in another order, and opens none of them', async () => {
  const [first, second, third] = await categoryNames()
  const page = await app.open('/bookkeeping-categories', { as: people.worker })
  await page.getByRole('listitem').first().waitFor()
  await drag(page, first!, 150)
  await expect.poll(async () => (await categoryNames()).slice(0, 3)).toEqual([second, third, first])
  expect(await page.getByRole('listitem').nth(2).textContent()).toContain(first)
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('a category of one’s own can be added and taken away, a preset only changes its look', async () => {
  const page = await app.open('/bookkeeping-categories', { as: people.worker })
  await button(page, '添加分类').click()
  const sheet = page.getByRole('dialog', { name: '添加分类' })
  await sheet.getByLabel('分类名称').fill('买菜')
  await button(page, '🥗').click()
  await sheet.getByRole('button', { name: '添加', exact: true }).click()
  await page.getByText('添加成功').waitFor()
  expect(await categoryNames()).toContain('买菜')

  await page.getByRole('listitem').filter({ hasText: '餐饮' }).getByRole('button').first().click()
  expect(await page.getByLabel('分类名称').isDisabled()).toBe(true)
  await button(page, '取消').click()
  expect(await button(page, '删除：餐饮').count()).toBe(0)

  await button(page, '删除：买菜').click()
  await page.getByRole('dialog', { name: '确认删除' }).getByRole('button', { name: '删除' }).click()
  await page.getByText('删除成功').waitFor()
  expect(await categoryNames()).not.toContain('买菜')
})
