import { installPackages, run } from './ready.mjs'

installPackages()
run('vite', process.argv.slice(2))
