/*
 * Takes the screenshots for the manual, using the test runner as a loop. Each entry of `PICTURES`
 * becomes one test that opens a path as a person, runs the entry's optional steps and writes a PNG
 * named after its key. The wizard steps build on each other: `bindPeople` starts with `setPrices`,
 * which uses `pick` and `next`.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { it } from 'vitest'
import { smallPicture } from './smallPicture'
import { button, people, useApp } from './support'

/**
 * The place is looked up anew at each click, so a chosen button must keep matching `what`;
 * otherwise the later places would shift.
 */
const pick = async (page: Page, what: string) => {
  for (const place of [0, 1, 2]) await button(page, what).nth(place).click()
}
const next = (page: Page) => button(page, '下一步').click()

/**
 * Stops before submitting, so the picture shows a filled form with its expected amount.
 */
async function reportWork(page: Page) {
  await button(page, '报 工').click()
  await button(page, '不锈钢合页 4寸').click()
  await page.getByLabel('数量').fill('120')
  await page.getByText('预计金额').waitFor()
}
async function setPrices(page: Page) {
  await pick(page, '选择产品')
  await next(page)
  await pick(page, '选择档位')
  await next(page)
  await button(page, '保存当前定价').first().waitFor()
}
/**
 * Goes one step beyond `setPrices`, so the wizard must be at its start when this is called.
 */
async function bindPeople(page: Page) {
  await setPrices(page)
  await next(page)
  await page.getByText('成本快照').waitFor()
}

/** Screenshots for the help centre, by the file names that the manual uses. */
const PICTURES: Record<string, [person: string, path: string, until?: (page: Page) => Promise<unknown>]> = {
  '03-home': [people.worker, '/home'],
  '06-records': [people.worker, '/records'],
  '09-bookkeeping-overview': [people.worker, '/bookkeeping'],
  '28-worker-home': [people.factoryWorker, '/factory/worker-home'],
  '29-worker-work': [people.factoryWorker, '/factory/worker-home', reportWork],
  '31-worker-salary': [people.factoryWorker, '/factory/worker-salary'],
  '32-worker-attendance': [people.factoryWorker, '/factory/worker-attendance'],
  '34-shift-handover': [people.factoryWorker, '/factory/shift-handover'],
  '36-announce': [
    people.factoryWorker,
    '/factory/announce',
    (page) => page.getByText('冲床周六保养').click(),
  ],
  '39-salary-center': [people.boss, '/factory/salary-center'],
  '40-wizard-step1': [people.boss, '/factory/salary-wizard', (page) => pick(page, '选择产品')],
  '41-wizard-step3': [people.boss, '/factory/salary-wizard', setPrices],
  '42-wizard-step5': [people.boss, '/factory/salary-wizard', bindPeople],
  '43-staff': [people.boss, '/factory/staff'],
  '47-products': [people.boss, '/factory/products'],
  '49-purchases': [people.boss, '/factory/purchases'],
  '53-warehouse': [people.boss, '/factory/warehouse'],
  '60-report-center': [people.boss, '/factory/reports'],
  '69-equipment': [people.boss, '/factory/equipment'],
}

const app = useApp()
const folder = 'public/screenshots'
// Runs before the tests and does nothing if the folder exists. The path is relative to the working
// directory.
mkdirSync(folder, { recursive: true })

it.each(Object.entries(PICTURES))('%s', async (name, [as, path, until]) => {
  const page = await app.open(path, { as, context: { deviceScaleFactor: 1.5 } })
  // The steps below need a loaded page, and they may start requests of their own, hence the second
  // wait after them.
  await page.waitForLoadState('networkidle')
  await until?.(page)
  await page.waitForLoadState('networkidle')
  // Hides tips and messages that would cover the page.
  await page.addStyleTag({
    content:
      '.tip.bottom, .toast { display: none !important } *, ::before, ::after { animation: none !important; transition: none !important; caret-color: transparent }',
  })
  // Replaces an earlier picture of the same name.
  writeFileSync(`${folder}/${name}.png`, await smallPicture(page))
})
