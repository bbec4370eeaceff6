import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

const manual = readFileSync('public/manual/index.html', 'utf8').replace(/\s+/g, ' ')

/** Everything that a screen can say. */
const screens = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.(vue|ts)$/.test(file) && !file.includes('.spec.'))
  .map((file) => readFileSync(`src/${file}`, 'utf8'))
  .join('\n')

/** Of pages that are still to be built: punching in and out, and a worker's orders. */
const coming = ['上班打卡', '下班打卡', '待接单']

it.each(['一、', '二、', '三、'])('chapter %s calls every button by the name it bears', (chapter) => {
  const text = manual.split('<h2>').find((part) => part.startsWith(chapter)) ?? ''
  const names = [...text.matchAll(/“(.+?)”/g)].flatMap(([, path = '']) => path.split(' → '))
  expect(names.length).toBeGreaterThan(5)
  expect(names.filter((name) => !screens.includes(name) && !coming.includes(name))).toEqual([])
})
