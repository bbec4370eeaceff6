import { fileURLToPath } from 'node:url'

/**
 * How the built application is cut into files. On a weak signal a file costs more than its bytes, so what is needed at
 * the same moment comes in one.
 */

interface Modules {
  getModuleInfo(
    id: string,
  ): { code: string | null; importedIds: string[]; dynamicallyImportedIds: string[] } | null
}

/** What the first screens are made of; each kind of person has one of their own. */
const FIRST = {
  start: ['main.ts'],
  signIn: ['account/screens.ts', 'account/login/IndependentLogin.vue'],
  otherSignIns: ['account/login/OtherSignIns.vue'],
  home: ['personal/records/screens.ts', 'shell/frame/WorkerLayout.vue', 'personal/records/home/Home.vue'],
  factory: [
    'factory/office/screens.ts',
    'factory/shell/frame/FactoryLayout.vue',
    'factory/office/dashboard/BossDashboard.vue',
    'factory/worker/screens.ts',
    'factory/worker/home/WorkerHome.vue',
  ],
}
type First = keyof typeof FIRST

/** The rooms of people who stand at a machine. Their phones load nothing that only an office needs. */
const WORKERS = ['personal/records', 'personal/hub', 'factory/worker']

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

const source = (file: string) => fileURLToPath(new URL(`../src/${file}`, import.meta.url))

let needed: Record<First, Set<string>> | undefined

/** What is needed first stands together; the rest falls to the groups below. */
function firstFile(id: string, modules: Modules): string | null {
  needed ??= Object.fromEntries(
    Object.entries(FIRST).map(([name, files]) => {
      return [name, withNeeded(files.map(source), modules)]
    }),
  ) as Record<First, Set<string>>
  const isFor = (name: First) => needed![name].has(id)
  const isForOthers = isFor('home') || isFor('factory')
  if (isFor('start') || id.includes('rolldown/runtime') || (isFor('signIn') && isForOthers)) return 'start'
  if (isFor('signIn')) return 'sign-in'
  if (isFor('home')) return isFor('factory') ? 'pieces' : 'home'
  // The sign-in page would load all that screens share for them.
  if (isFor('otherSignIns') && id.includes('/src/platform/')) return 'hosts'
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

let neededAtMachines: Set<string> | undefined

/** What many screens share, apart for workers and for the office. */
function sharedFile(id: string, modules: Modules): string | null {
  if (!/\/src\/(?:core\/(?:api|format)|platform|shell|ui)\/|lucide/.test(id)) return null
  neededAtMachines ??= withNeeded(
    WORKERS.flatMap(
      (room) => modules.getModuleInfo(source(`${room}/screens.ts`))?.dynamicallyImportedIds ?? [],
    ),
    modules,
  )
  return neededAtMachines.has(id) ? 'shared' : 'office'
}

const roomOf = (id: string) =>
  /\/src\/(account|help|console|(?:personal|factory)\/[\w-]+)\//.exec(id)?.[1]!.replace('/', '-') ?? null

export const chunks = {
  groups: [
    first('start', 9),
    first('sign-in', 8),
    first('pieces', 7),
    first('home', 6),
    first('hosts', 6),
    first('controls', 5),
    first('data', 5),
    first('factory', 4),
    // Any list can be pulled down; what is picked in a drum comes with the first field that opens one.
    { name: 'kit', test: /\/vant\/es\/pull-refresh\//, priority: 4 },
    { name: 'pickers', test: /\/@?vant\//, minShareCount: 2, priority: 3 },
    { debugName: 'shared', name: sharedFile, minShareCount: 6, priority: 2 },
    { debugName: 'rooms', name: roomOf, minShareCount: 3 },
  ],
}
