// Installs what a new machine lacks, so that `npm start` and `npm test` need no other set-up.
import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'

const root = new URL('..', import.meta.url)
const at = (path) => new URL(path, root)

/**
 * Runs a command in the project's folder and shows its output. A failure ends the script with the same exit
 * code.
 */
export function run(command, args) {
  // Windows finds `npm` and `npx` only through a shell.
  const shell = process.platform === 'win32'
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell })
  if (status !== 0) process.exit(status ?? 1)
}

export function installPackages() {
  const installed = at('node_modules/.package-lock.json')
  const fresh =
    existsSync(installed) && statSync(installed).mtimeMs >= statSync(at('package-lock.json')).mtimeMs
  if (!fresh) run('npm', ['ci', '--no-audit', '--no-fund'])
}

const firstOnPath = (names) =>
  names.map((name) => spawnSync('which', [name], { encoding: 'utf8' }).stdout?.trim()).find(Boolean)

/** Returns the path of the browser for tests and measurements: the setting CHROMIUM, else the one on PATH. */
export const findBrowser = () =>
  process.env.CHROMIUM || firstOnPath(['chromium', 'chromium-browser', 'google-chrome'])

/**
 * As `findBrowser`, but prefers the headless version, which uses a third less processor time. It can't
 * install pages or use a camera.
 */
export const findWindowlessBrowser = () =>
  process.env.CHROMIUM || firstOnPath(['chromium-headless-shell']) || findBrowser()

/**
 * Launch options for playwright-core: the given browser, else Edge on Windows or Chrome on macOS, which it
 * finds itself.
 */
export const browserToLaunch = (executablePath) =>
  executablePath ? { executablePath } : { channel: process.platform === 'win32' ? 'msedge' : 'chrome' }

/** Installs Debian's Chromium if there is no browser. */
export function installBrowser() {
  if (findBrowser() || /^(win32|darwin)$/.test(process.platform)) return
  if (spawnSync('which', ['apt-get'], { stdio: 'ignore' }).status !== 0 || process.getuid?.() !== 0) {
    console.error('No Chromium found: install one, or name it in the setting CHROMIUM.')
    process.exit(1)
  }
  const install = ['install', '-y', '-qq', '--no-install-recommends']
  run('apt-get', ['update', '-qq'])
  run('apt-get', [...install, 'chromium', 'fonts-noto-cjk'])
  // This package doesn't exist on every system.
  spawnSync('apt-get', [...install, 'chromium-headless-shell'], { stdio: 'ignore' })
}
