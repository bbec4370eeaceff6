/*
 * Installs what is missing, then runs the checks until one fails.
 */
import { installBrowser, installPackages, run } from './ready.mjs'

installPackages()
installBrowser()
// `size` reads what `build` wrote.
for (const step of ['types', 'lint', 'unit', 'build', 'size', 'e2e']) run('npm', ['run', '--silent', step])
