/*
 * Follows the static imports of three named chunks after bundling and puts the resulting lists of
 * scripts and styles into the page's inline `FILES` object. The handler needs the config that
 * `configResolved` stored earlier.
 */
import type { Plugin, ResolvedConfig } from 'vite'

const isOurs = (module: string) => module.includes('/src/')

/**
 * Writes into index.html which files each kind of user needs first, so that they load at the same time as the
 * application.
 */
export function firstFiles(): Plugin {
  let config: ResolvedConfig
  return {
    name: 'first-files',
    apply: 'build',
    configResolved: (resolved) => void (config = resolved),
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {} }) {
        const filesOf = (name: string, found = new Set<string>()) => {
          const chunk = bundle[name]
          // `found` is both the result and the guard against circular imports. An unknown name
          // adds nothing, so a missing chunk yields an empty list.
          if (chunk?.type !== 'chunk' || found.has(name)) return found
          found.add(name)
          for (const style of chunk.viteMetadata?.importedCss ?? []) found.add(style)
          for (const needed of chunk.imports) filesOf(needed, found)
          return found
        }
        const named = ['sign-in', 'home', 'factory'].map((name) => {
          // An icon may have the same name.
          const chunk = Object.values(bundle).find(
            (file) => file.type === 'chunk' && file.name === name && file.moduleIds.some(isOurs),
          )
          // Leaves out files that the page already names.
          const files = [...filesOf(chunk?.fileName ?? '')].filter((file) => !html.includes(file))
          return [name, files.map((file) => config.base + file)]
        })
        const service = config.env.VITE_API_BASE ?? ''
        // `$&` puts the matched text back, so only an absolute http address replaces '/api'.
        return html
          .replace('FILES = {}', `FILES = ${JSON.stringify(Object.fromEntries(named))}`)
          .replace(
            "SERVICE = '/api'",
            /^https?:/i.test(service) ? `SERVICE = ${JSON.stringify(service)}` : '$&',
          )
      },
    },
  }
}
