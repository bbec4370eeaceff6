import { minifySync, type Plugin } from 'vite'

function shorten(script: string) {
  const { code, errors } = minifySync('index.html', script, { module: false })
  if (errors.length) throw new Error(`index.html: ${errors[0]!.message}`)
  return code
}

/** Minifies index.html, which every visit loads first. The build itself only minifies the other files. */
export function shortHostPage(): Plugin {
  return {
    name: 'short-host-page',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler: (html) =>
        html
          .replace(/<!--[^]*?-->/g, '')
          .replace(/(?<=<script>)[^]*?(?=<\/script>)/g, shorten)
          .replace(/\n\s+/g, '\n'),
    },
  }
}
