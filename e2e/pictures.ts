import { mkdirSync } from 'node:fs'
import { it } from 'vitest'
import { people, useApp } from './support'

const WIZARD = ['选择产品', '下一步', '选择档位', '下一步']

/** The help centre's pictures of the finished screens, by the names under which its manual shows them. */
const PICTURES: Record<string, [person: string, path: string, ...presses: string[]]> = {
  '03-home': [people.worker, '/home'],
  '06-records': [people.worker, '/records'],
  '09-bookkeeping-overview': [people.worker, '/bookkeeping'],
  '28-worker-home': [people.factoryWorker, '/factory/worker-home'],
  '29-worker-work': [people.factoryWorker, '/factory/worker-home', '报 工'],
  '31-worker-salary': [people.factoryWorker, '/factory/worker-salary'],
  '32-worker-attendance': [people.factoryWorker, '/factory/worker-attendance'],
  '34-shift-handover': [people.factoryWorker, '/factory/shift-handover'],
  '36-announce': [people.factoryWorker, '/notifications'],
  '39-salary-center': [people.boss, '/factory/salary-center'],
  '40-wizard-step1': [people.boss, '/factory/salary-wizard'],
  '41-wizard-step3': [people.boss, '/factory/salary-wizard', ...WIZARD],
  '42-wizard-step5': [people.boss, '/factory/salary-wizard', ...WIZARD, '下一步'],
  '43-staff': [people.boss, '/factory/staff'],
  '47-products': [people.boss, '/factory/products'],
  '49-purchases': [people.boss, '/factory/purchases'],
  '53-warehouse': [people.boss, '/factory/warehouse'],
  '60-report-center': [people.boss, '/factory/reports'],
  '69-equipment': [people.boss, '/factory/equipment'],
}

const app = useApp()
const folder = 'public/screenshots'
mkdirSync(folder, { recursive: true })

it.each(Object.entries(PICTURES))('%s', async (name, [as, path, ...presses]) => {
  const page = await app.open(path, { as })
  const settle = () => page.waitForLoadState('networkidle')
  await settle()
  for (const name of presses) {
    await page.locator(`[aria-label^="${name}"], button:has-text("${name}")`).first().click()
    await settle()
  }
  await page.addStyleTag({
    content:
      '.over-label { display: none } *, ::before, ::after { animation: none !important; transition: none !important }',
  })
  await page.screenshot({ path: `${folder}/${name}.png`, clip: { x: 0, y: 0, width: 390, height: 700 } })
})
