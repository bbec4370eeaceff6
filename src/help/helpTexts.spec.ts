/*
 * Keeps the help texts in line with the application. It reads source files as plain text, collects
 * the names that the help puts in curly quotation marks, and looks for each in the code of the
 * other screens. It also compares the manual's pictures with the folder they come from.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { MANUAL } from './centre/manual'
import { GUIDE_STEPS } from './guide/steps'

const read = (file: string) => readFileSync(file, 'utf8')
/**
 * The help itself must be left out, or each name would be found in the very text under test. Paths
 * are relative to `src`.
 */
const HELP = /^help\/(centre|guide)\//

/** The code of all screens without comments, which contains all their texts. */
const screens = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.(vue|ts)$/.test(file) && !file.includes('.spec.') && !HELP.test(file))
  .map((file) => read(`src/${file}`).replace(/\/\*[^]*?\*\/|^ *\/\/.*$/gm, ''))
  .join('\n')

/** Whether a screen shows this text on its own, not just as a part of a longer one. */
const isOnScreen = (words: string) => new RegExp(`(?<![\\p{L}\\d])${words}(?![\\p{L}\\d])`, 'u').test(screens)

/**
 * Line breaks become spaces, so a name that wraps in the HTML still matches. The part before the
 * first heading is dropped.
 */
const chapters = read('public/manual/index.html')
  .replace(/\s+/g, ' ')
  .split('<h2>')
  .slice(1)
  .map((text): [string, string] => [text.split('<')[0]!, text])
const help = ['centre/manual', 'centre/questions', 'centre/wechatAnswer', 'guide/steps'].map(
  (file): [string, string] => [file, read(`src/help/${file}.ts`)],
)

it.each([...chapters, ...help])('%s names every button, tab and message as the screens do', (_, text) => {
  // A quoted path such as A → B counts as two names.
  const names = [...text.matchAll(/“(.+?)”/g)].flatMap(([, path = '']) => path.split(' → '))
  // Guards against a pattern that finds nothing, with which the next check would pass for no
  // reason.
  expect(names.length).toBeGreaterThan(2)
  expect(names.filter((name) => !isOnScreen(name))).toEqual([])
})

it('the drawn screens only show buttons that exist', () => {
  const buttons = GUIDE_STEPS.flatMap(({ screen }) => screen.buttons ?? [])
  expect(buttons.filter((name) => !isOnScreen(name))).toEqual([])
})

it('the help centre uses exactly the pictures that exist', () => {
  const files = Object.values(MANUAL).flatMap((sections) => sections.flatMap(({ pictures }) => pictures))
  const pictureFiles = readdirSync('public/screenshots')
  // Both lists are sorted, since only their contents matter. Unused files and repeated pictures
  // fail as well.
  expect(pictureFiles.sort()).toEqual(files.map(({ file }) => file).sort())
})
