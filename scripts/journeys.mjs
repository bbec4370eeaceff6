// Runs the journeys side by side. One that fails is run once more, alone, after the others: on a crowded machine it may
// have come too late. It is named all the same.
import { parseCLI, startVitest } from 'vitest/node'

/** More than this is no accident. */
const MOST_AGAIN = 12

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
/** Journeys are chosen by a pattern; without names the file itself could not begin, and all of it is run. */
const only = (names) => {
  const exact = names.map((name) => name.replaceAll(' > ', ' ').replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  return names.length ? { testNamePattern: `(${exact.join('|')})$` } : {}
}

const first = await run(filter)
const failed = failedIn(first)
if (failed.length && failed.flatMap(({ names }) => names).length <= MOST_AGAIN) {
  const late = []
  for (const { file, names } of failed) {
    process.exitCode = 0
    await run([file], only(names))
    if (!process.exitCode) late.push(`  ${file}: ${names.join('; ') || 'all of it'}`)
  }
  if (late.length) console.log(`Failed at first, passed when run again alone:\n${late.join('\n')}\n`)
  process.exitCode = late.length < failed.length || first.state.getUnhandledErrors().length ? 1 : 0
}
