/*
 * Prints product labels and reads their codes back from the printed picture. In the first test, a
 * label's pixels become a film that the browser plays as its camera, and a worker scans it; in the
 * second, jsQR decodes the last of sixty labels directly. Both go through print and photograph, in
 * that order, so that the picture shows the print layout.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import jsQR from 'jsqr'
import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { cameraShowing, filmOf } from './film'
import { button, people, waitForToast, useApp } from './support'

/**
 * Created while the file loads, because the browser's arguments need the film's path before any
 * test runs. The film itself is written later.
 */
const folder = mkdtempSync(join(tmpdir(), 'kelvra-labels-'))
const film = join(folder, 'label.y4m')
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const app = useApp({ args: cameraShowing(film) })

/** Shows the page as it is printed. */
async function print(page: Page) {
  // The real print dialog would stop the test. The replacement leaves a class on the body, which
  // proves that the button led to printing.
  await page.evaluate(() => (window.print = () => document.body.classList.add('printed')))
  await button(page, '打印').click()
  await page.locator('body.printed').waitFor()
  await page.emulateMedia({ media: 'print' })
}

/** The pixels of an element on the page. */
async function photograph(subject: Locator) {
  // Only plain data can pass into the page, so the picture travels as base64 text. The page's
  // canvas decodes it, and the pixels come back as an ordinary array.
  const png = (await subject.screenshot()).toString('base64')
  const { pixels, ...size } = await subject.page().evaluate(async (png) => {
    const image = new Image()
    image.src = `data:image/png;base64,${png}`
    // Without waiting for the decoding, the canvas could stay empty.
    await image.decode()
    const { width, height } = image
    const frame = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    frame.drawImage(image, 0, 0)
    return { width, height, pixels: [...frame.getImageData(0, 0, width, height).data] }
  }, png)
  return { ...size, pixels: Uint8ClampedArray.from(pixels) }
}

it("prints a new product's label that the worker's camera can read", async () => {
  const boss = await app.open('/factory/products', { as: people.boss })
  await button(boss, '新增产品').click()
  await boss.getByRole('textbox', { name: '产品名称', exact: true }).fill('圆桌腿')
  await button(boss, '下一步').click()
  await boss.getByText('用料明细').waitFor()
  await button(boss, '下一步').click()
  await button(boss, '完成保存').click()
  await waitForToast(boss, '产品创建成功')
  await boss.getByRole('searchbox', { name: /^搜索产品名称/ }).fill('圆桌腿')
  // The search has finished, with one result.
  await expect.poll(() => boss.getByRole('checkbox', { name: /^选择 / }).count()).toBe(1)
  await boss.getByRole('checkbox', { name: '选择 圆桌腿' }).check()
  await button(boss, '打印标签（1）').click()
  await print(boss)

  const { pixels, width } = await photograph(boss.locator('.paper').getByRole('img', { name: /^TLX:P:/ }))
  // The label in front of the camera, at twice its size.
  const frame = filmOf((x, y) => {
    // Maps a point of the film to the label, with 0, 0 at its centre. For a width of 100, x = -100
    // gives column 0, x = 0 gives 50 and x = 99 gives 99, so each label pixel fills two by two.
    // The label counts as square.
    const [column, row] = [Math.floor((x + width) / 2), Math.floor((y + width) / 2)]
    const isOnLabel = Math.min(column, row) >= 0 && Math.max(column, row) < width
    // A pixel takes four values, and the first, red, serves as brightness. Around the label the
    // film is plain grey.
    return isOnLabel ? pixels[4 * (row * width + column)]! : 190
  })
  // Must be on disk before the worker starts the camera.
  writeFileSync(film, frame)
  const worker = await app.open('/factory/worker-home', {
    as: people.factoryWorker,
    context: { permissions: ['camera'] },
  })
  await button(worker, /^扫一扫/).click()
  await waitForToast(worker, '产品：圆桌腿')
})

it('prints all of sixty labels on several pages', async () => {
  // The common start of the names lets one search find these sixty and leave out other products.
  for (let place = 1; place <= 60; place++)
    await app.request(people.boss, '/factory/products', { name: `批量件 ${place}`, unit: '个' })
  const page = await app.open('/factory/products', { as: people.boss, width: 1280 })
  await page.getByRole('searchbox', { name: /^搜索产品名称/ }).fill('批量件')
  await page
    .getByText(/^批量件/)
    .first()
    .waitFor()
  await button(page, '打印标签').click()
  await page.getByText('共 60 张标签').waitFor()
  await print(page)

  const labels = page.locator('.paper').getByRole('img')
  expect(await labels.count()).toBe(60)
  const { pixels, width, height } = await photograph(labels.last())
  // A label that can't be read gives undefined and fails. The last one is tested because it comes
  // after all page breaks.
  expect(jsQR(pixels, width, height)?.data).toBe(await labels.last().getAttribute('aria-label'))
  const pdf = await page.pdf({ format: 'A4' })
  // Counts the page objects in the file. The word boundary keeps /Type /Pages, the list of pages,
  // from being counted too.
  expect(pdf.toString('latin1').match(/\/Type \/Page\b/g)).toHaveLength(3)
})
