// Runs the browser tests in parallel. Failed ones are run again alone, because they may have timed out on a
// busy machine. The output names them in any case.
import { parseCLI, startVitest } from 'vitest/node'

/** The most failed tests that are run again. More failures have another cause than a busy machine. */
const MAX_RERUNS = 12

const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
const run = (files, more) =>
  startVitest('test', files, { config: 'vitest.e2e.config.ts', ...options, run: true, ...more })

const failedIn = ({ state }) =>
  state
    .getTestModules()
    .filter((file) => file.state() === 'failed')
    .map((file) => ({
      file: file.relativeModuleId,
      names: [...file.children.allTests('failed')].map((journey) => journey.fullName),
    }))
/**
 * Options to run only the named tests. Without names the file itself failed to load, so all its tests are
 * run.
 */
const optionsFor = (names) => {
  const exact = names.map((name) => name.replaceAll(' > ', ' ').replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  return names.length ? { testNamePattern: `(${exact.join('|')})$` } : {}
}

const first = await run(filter)
const failed = failedIn(first)
if (failed.length && failed.flatMap(({ names }) => names).length <= MAX_RERUNS) {
  const passedLater = []
  for (const { file, names } of failed) {
    process.exitCode = 0
    await run([file], optionsFor(names))
    if (!process.exitCode) passedLater.push(`  ${file}: ${names.join('; ') || 'all of it'}`)
  }
  if (passedLater.length)
    console.log(`Failed at first, passed when run again alone:\n${passedLater.join('\n')}\n`)
  process.exitCode = passedLater.length < failed.length || first.state.getUnhandledErrors().length ? 1 : 0
}
