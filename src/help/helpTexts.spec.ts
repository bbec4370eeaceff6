import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { MANUAL } from './centre/manual'
import { GUIDE_STEPS } from './guide/steps'

const read = (file: string) => readFileSync(file, 'utf8')
const HELP = /^help\/(centre|guide)\//

/** The code of all screens without comments, which contains all their texts. */
const screens = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.(vue|ts)$/.test(file) && !file.includes('.spec.') && !HELP.test(file))
  .map((file) => read(`src/${file}`).replace(/\/\*[^]*?\*\/|^ *\/\/.*$/gm, ''))
  .join('\n')

/** Whether a screen shows this text on its own, not just as a part of a longer one. */
const isSaid = (words: string) => new RegExp(`(?<![\\p{L}\\d])${words}(?![\\p{L}\\d])`, 'u').test(screens)

const chapters = read('public/manual/index.html')
  .replace(/\s+/g, ' ')
  .split('<h2>')
  .slice(1)
  .map((text): [string, string] => [text.split('<')[0]!, text])
const help = ['centre/manual', 'centre/questions', 'centre/wechatAnswer', 'guide/steps'].map(
  (file): [string, string] => [file, read(`src/help/${file}.ts`)],
)

it.each([...chapters, ...help])('%s calls every button, tab and message by its name', (_, text) => {
  const names = [...text.matchAll(/“(.+?)”/g)].flatMap(([, path = '']) => path.split(' → '))
  expect(names.length).toBeGreaterThan(2)
  expect(names.filter((name) => !isSaid(name))).toEqual([])
})

it('the drawn screens have the buttons of the real ones', () => {
  const buttons = GUIDE_STEPS.flatMap(({ screen }) => screen.buttons ?? [])
  expect(buttons.filter((name) => !isSaid(name))).toEqual([])
})

it('each picture of the help centre is there', () => {
  const files = Object.values(MANUAL).flatMap((sections) => sections.flatMap(({ pictures }) => pictures))
  const taken = readdirSync('public/screenshots')
  expect(taken.sort()).toEqual(files.map(({ file }) => file).sort())
})
