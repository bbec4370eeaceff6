import { findBrowser, installBrowser, installPackages, run } from './ready.mjs'

installPackages()
installBrowser()

const env = { TZ: 'Asia/Shanghai', CHROMIUM: findBrowser() }
run('npm', ['run', '--silent', 'types'], env)
run('npm', ['run', '--silent', 'lint'], env)
run('npm', ['run', '--silent', 'unit'], env)
run('npm', ['run', '--silent', 'build'], env)
run('npm', ['run', '--silent', 'size'], env)
run('npm', ['run', '--silent', 'e2e'], env)
