import { minifySync, type Plugin } from 'vite'

function shorten(script: string) {
  const { code, errors } = minifySync('index.html', script, { module: false })
  if (errors.length) throw new Error(`index.html: ${errors[0]!.message}`)
  return code
}

/** Every visit begins with the host page, and the build shortens only what lies beside it. */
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
