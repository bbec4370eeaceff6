/*
 * Tests the code scanner with a film of a printed label in place of a real camera. The film and a
 * build that includes a test page are written to a temporary folder before the tests, and `app`
 * gets their paths. `scan` opens that page, wraps the camera access to follow its tracks, replaces
 * the code detection if wanted, and only then starts the scanner. The tests check the text that
 * was read, whether the camera is off afterwards, and which decoder was used.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { cameraShowing, filmOf } from './film'
import { useApp } from './support'

/** The label of product 12 as printed. */
const LABEL = `
  #######...#.#.#######
  #.....#.#...#.#.....#
  #.###.#....#..#.###.#
  #.###.#....##.#.###.#
  #.###.#.##.##.#.###.#
  #.....#..#.#..#.....#
  #######.#.#.#.#######
  ..........#..........
  #.#.#.#..#..#...#..#.
  ..#....#####.#.#.####
  .....##..#.#.###.#.#.
  ...##...######.##.###
  #.#.###.#.##.###.#..#
  ........###...##.#...
  #######..##.#...##.##
  #.....#..##...##.#.#.
  #.###.#.#.#.#.#....##
  #.###.#....#.#..#..#.
  #.###.#.#.##.####.#.#
  #.....#....###.....##
  #######.#.##.##.#.#.#`
  .trim()
  .split(/\s+/)

const DOT = 12
/**
 * Moves the origin to the centre of the label. With 21 dots of 12 pixels this is 126, so x from
 * -126 to 125 falls on columns 0 to 20. Anything further out finds no character and gets the shade
 * of the paper.
 */
const middle = (LABEL.length * DOT) / 2
/** The label on grey paper. */
const filmOfLabel = () =>
  filmOf((x, y) =>
    LABEL[Math.floor((y + middle) / DOT)]?.[Math.floor((x + middle) / DOT)] === '#' ? 40 : 190,
  )

/**
 * Created while the module loads, because the paths are already needed for `useApp` below. The
 * random ending keeps simultaneous runs apart.
 */
const folder = mkdtempSync(join(tmpdir(), 'kelvra-scanning-'))
const film = join(folder, 'label.y4m')
const outDir = join(folder, 'dist')

beforeAll(async () => {
  writeFileSync(film, filmOfLabel())
  // The test page has to be named as an entry, since the app's own page doesn't lead to it.
  const input = ['index.html', 'e2e/scanning.html']
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true, rolldownOptions: { input } } })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const app = useApp({
  outDir,
  args: cameraShowing(film),
})

/** Opens the scanner. `detector` replaces the code detection that some browsers have. */
async function scan({ permissions = ['camera'], detector = '' } = {}): Promise<Page> {
  const page = await app.open('/e2e/scanning.html', { context: { permissions } })
  // The function runs inside the page and can't see the variables of the test, so `detector` is
  // passed as an argument.
  await page.evaluate((detector) => {
    const { mediaDevices } = navigator
    // The browser's function needs its own object as `this`, and would throw if called without it.
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    const tracks: MediaStreamTrack[] = []
    mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted)
      // Keeps the tracks of every stream that was opened, so a second one left running would be
      // noticed too. A stopped track is no longer `live`.
      tracks.push(...stream.getTracks())
      return stream
    }
    const isCameraOn = () => tracks.some(({ readyState }) => readyState === 'live')
    // `nothing` stands for a camera that sees no code, which keeps the scanner open. Any other
    // text is reported as the code found.
    const detect = async () => (detector === 'nothing' ? [] : [{ rawValue: detector }])
    // An empty `detector` adds nothing here, because `Object.assign` skips an empty string. The
    // page then keeps what the browser offers.
    Object.assign(
      window,
      { isCameraOn },
      detector && {
        BarcodeDetector: class {
          detect = detect
        },
      },
    )
  }, detector)
  // Pressed last, so that the scanner finds the replacements in place when it starts.
  await page.getByRole('button', { name: '扫一扫' }).click()
  return page
}

/**
 * Passed as text because the function exists only in the page, where the types of the test don't
 * know it.
 */
const isCameraOn = (page: Page) => page.evaluate('isCameraOn()')
/**
 * Recognises the decoder by its name in the address of a loaded resource, so it depends on the
 * build keeping that name.
 */
const hasLoadedDecoder = (page: Page) =>
  page.evaluate(() => performance.getEntriesByType('resource').some(({ name }) => /jsqr/i.test(name)))

it('reads a printed code frame by frame and switches the camera off', async () => {
  const page = await scan()
  await page.getByText('读到：TLX:P:12').waitFor()
  expect(await isCameraOn(page)).toBe(false)
  expect(await hasLoadedDecoder(page)).toBe(true)
})

it("uses the browser's own code detection, without loading a decoder", async () => {
  const page = await scan({ detector: 'TLX:W:7' })
  await page.getByText('读到：TLX:W:7').waitFor()
  expect(await hasLoadedDecoder(page)).toBe(false)
})

it.each([
  ['its button', (page: Page) => page.getByRole('button', { name: '取消' }).click()],
  ['Escape', (page: Page) => page.keyboard.press('Escape')],
])('switches the camera off when closed by %s', async (_, leave) => {
  const page = await scan({ detector: 'nothing' })
  await page.getByText('把产品码或派工单码对准框内').waitFor()
  // Without this check, the last one would also pass if the camera had never been on.
  expect(await isCameraOn(page)).toBe(true)
  await leave(page)
  await page.getByText('读到：没有').waitFor()
  expect(await isCameraOn(page)).toBe(false)
})

it('says what to do when the camera is refused', async () => {
  const page = await scan({ permissions: [] })
  await page.getByText('摄像头打不开，请在手机设置里允许使用摄像头，或手动输入码').waitFor()
})

it.each([
  ['a photo', 'public/icons/boss-192.png', 'png 192×192 data:image/png;base64'],
  ['a file that is no picture', 'public/sw.js', 'jpeg 0×0 data:text/javascript;base64'],
])('passes on %s that the user chose instead of a scan', async (_, file, expected) => {
  const page = await app.open('/e2e/scanning.html')
  // Starts waiting before the click, or the event could be missed. It isn't awaited here, since it
  // only comes after the click.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '拍照' }).click()
  await (await chooser).setFiles(file)
  await page.getByText(expected).waitFor()
})
