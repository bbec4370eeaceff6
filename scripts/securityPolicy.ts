import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Plugin, ResolvedConfig } from 'vite'
import { isInNativeShell } from '../service/native/standInShell.ts'

/** Returns the hash of a script as browsers compute it, with normalised line ends. */
const hashOf = (script: string) =>
  `'sha256-${createHash('sha256').update(script.replaceAll('\r\n', '\n')).digest('base64')}'`

/**
 * Allows a page only its own scripts, and WeChat's where the build uses it. Requests, images and styles are
 * unrestricted, since the service may be on another host.
 */
export function addPolicy(html: string, wechatScript = '') {
  const inline = [...html.matchAll(/<script>([^]*?)<\/script>/g)].map(([, script]) => hashOf(script!))
  const wechat = /\/\/([^/]+)/.exec(wechatScript)?.slice(1) ?? []
  const scripts = ["'self'", ...wechat, ...inline].join(' ')
  // Long Excel exports are compressed in a worker that the library starts from a blob.
  const policy = `script-src ${scripts}; worker-src 'self' blob:; object-src 'none'; base-uri 'self'`
  const tag = `<meta http-equiv="Content-Security-Policy" content="${policy}" />`
  return html.replace(/<meta charset="utf-8" ?\/?>/, `$&${tag}`)
}

/** Adds a Content-Security-Policy to each page of a web build. Native shells add scripts, so get none. */
export function securityPolicy(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'security-policy',
    apply: 'build',
    configResolved: (resolved) => void (config = resolved),
    writeBundle() {
      const { VITE_BUILD_TARGET = 'web', VITE_WECHAT_SCRIPT_URL } = config.env as Record<string, string>
      if (VITE_BUILD_TARGET !== 'web' || isInNativeShell()) return
      const folder = resolve(config.root, config.build.outDir)
      for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
        if (!name.endsWith('.html')) continue
        const path = resolve(folder, name)
        writeFileSync(path, addPolicy(readFileSync(path, 'utf8'), VITE_WECHAT_SCRIPT_URL))
      }
    },
  }
}
