import { fileURLToPath } from 'node:url'

/**
 * How the built application is cut into files. On a weak signal a file costs more than its bytes, so what is needed at
 * the same moment comes in one.
 */

interface Modules {
  getModuleInfo(id: string): { code: string | null; importedIds: string[] } | null
}

/** What the first screens are made of; each kind of person has one of their own. */
const FIRST = {
  start: ['main.ts'],
  signIn: ['account/screens.ts', 'account/login/IndependentLogin.vue'],
  home: ['personal/records/screens.ts', 'shell/frame/WorkerLayout.vue', 'personal/records/home/Home.vue'],
  factory: [
    'factory/shell/screens.ts',
    'factory/shell/frame/FactoryLayout.vue',
    'factory/shell/dashboard/BossDashboard.vue',
    'factory/worker/screens.ts',
    'factory/worker/home/WorkerHome.vue',
  ],
}
type First = keyof typeof FIRST

const ALL_ICONS = /@lucide\/vue\/dist\/esm\/lucide-vue\.mjs$/

/** The package of icons names all of them in one module, of which a build keeps what is used. */
function iconsIn(code: string, index: string, modules: Modules): string[] {
  const list = modules.getModuleInfo(index)?.code ?? ''
  const names = [...code.matchAll(/import\s*{([^}]*)}\s*from\s*["']@lucide\/vue["']/g)].flatMap(([, inner]) =>
    inner!.split(',').map((name) => name.trim().split(/\s/)[0]!),
  )
  return names.flatMap((name) => {
    const file = new RegExp(`default as ${name}\\b[^}]*} from ["']\\./(icons/[^"']+)`).exec(list)?.[1]
    return file ? index.replace(/[^/]*$/, file) : []
  })
}

/** The given modules with all that they can't run without. */
function withNeeded(ids: string[], modules: Modules, found = new Set<string>()) {
  for (const id of ids) {
    if (found.has(id)) continue
    found.add(id)
    const { code, importedIds = [] } = modules.getModuleInfo(id) ?? {}
    const needed = importedIds.flatMap((each) =>
      ALL_ICONS.test(each) ? iconsIn(code ?? '', each, modules) : each,
    )
    withNeeded(needed, modules, found)
  }
  return found
}

let needed: Record<First, Set<string>> | undefined

/** What is needed first stands together; the rest falls to the groups below. */
function firstFile(id: string, modules: Modules): string | null {
  needed ??= Object.fromEntries(
    Object.entries(FIRST).map(([name, files]) => {
      const ids = files.map((file) => fileURLToPath(new URL(`../src/${file}`, import.meta.url)))
      return [name, withNeeded(ids, modules)]
    }),
  ) as Record<First, Set<string>>
  const isFor = (name: First) => needed![name].has(id)
  const isForOthers = isFor('home') || isFor('factory')
  if (isFor('start') || id.includes('rolldown/runtime') || (isFor('signIn') && isForOthers)) return 'start'
  if (isFor('signIn')) return 'sign-in'
  if (isFor('home')) return isFor('factory') ? 'pieces' : 'home'
  if (!isFor('factory')) return null
  if (id.includes('/src/factory/')) return 'factory'
  return /\/src\/core\/(?:api|mirror|stores)\//.test(id) ? 'data' : 'controls'
}

/** Of several groups the first takes a module, with all that it needs. */
const first = (name: string, priority: number) => ({
  debugName: name,
  name: (id: string, modules: Modules) => (firstFile(id, modules) === name ? name : null),
  priority,
})

const roomOf = (id: string) =>
  /\/src\/(account|help|console|(?:personal|factory)\/[\w-]+)\//.exec(id)?.[1]!.replace('/', '-') ?? null

export const chunks = {
  groups: [
    first('start', 9),
    first('sign-in', 8),
    first('pieces', 7),
    first('home', 6),
    first('controls', 5),
    first('data', 5),
    first('factory', 4),
    { name: 'kit', test: /\/@?vant\//, minShareCount: 2, priority: 3 },
    {
      name: 'shared',
      test: /\/src\/(?:core\/format|platform|shell|ui)\/|lucide/,
      minShareCount: 3,
      priority: 2,
    },
    { debugName: 'rooms', name: roomOf, minShareCount: 3 },
  ],
}
