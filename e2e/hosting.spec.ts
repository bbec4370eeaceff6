import { get } from 'node:http'
import { expect, it } from 'vitest'
import { useApp } from './support'

const app = useApp()

/** Asks for the path as it stands; a browser would tidy it up first. */
const ask = (path: string) =>
  new Promise<{ status?: number; text: string }>((resolve, reject) => {
    const { hostname, port } = new URL(app.url)
    const request = get({ hostname, port, path }, (answer) => {
      let text = ''
      answer.on('data', (part) => (text += String(part)))
      answer.on('end', () => resolve({ status: answer.statusCode, text }))
    })
    request.on('error', reject)
  })

const isHostPage = (text: string) => text.includes('<div id="app">')

it('answers unknown page addresses with the host page, and a missing file with 404', async () => {
  for (const path of ['/home', '/no/such/page', '/article/v1.2?from=share', '/assets/', '//'])
    expect([path, isHostPage((await ask(path)).text)]).toEqual([path, true])
  for (const path of ['/assets/gone.js', '/assets/gone.css?v=1', '/../package.json', '/%E0%A4%A'])
    expect([path, (await ask(path)).status]).toEqual([path, 404])
})
