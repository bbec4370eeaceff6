import { fileURLToPath } from 'node:url'

/**
 * Splits the built application into files. On a weak connection each file costs more than its bytes, so
 * modules that are needed together are put in one file.
 */

interface Modules {
  getModuleInfo(
    id: string,
  ): { code: string | null; importedIds: string[]; dynamicallyImportedIds: string[] } | null
}

/** The main modules of the first screens, which differ by kind of user. */
const FIRST = {
  start: ['main.ts'],
  signIn: ['account/screens.ts', 'account/login/IndependentLogin.vue'],
  otherSignIns: ['account/login/OtherSignIns.vue'],
  home: [
    'personal/records/screens.ts',
    'shell/frame/WorkerLayout.vue',
    'personal/records/home/Home.vue',
    'shell/notices/OutboxSyncBar.vue',
  ],
  factory: [
    'shell/notices/OutboxSyncBar.vue',
    'factory/office/screens.ts',
    'factory/shell/frame/FactoryLayout.vue',
    'factory/office/dashboard/BossDashboard.vue',
    'factory/worker/screens.ts',
    'factory/worker/home/WorkerHome.vue',
  ],
}
type First = keyof typeof FIRST

/** Folders with the workers' screens. Their phones load nothing that only an office needs. */
const WORKERS = ['personal/records', 'personal/hub', 'factory/worker']

const ALL_ICONS = /@lucide\/vue\/dist\/esm\/lucide-vue\.mjs$/

/**
 * Returns the modules of the icons that the code imports. The package exports all icons from one module, of
 * which the build keeps those in use.
 */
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

/** Returns the modules together with everything that they import statically. */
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

/**
 * Returns the file for a module of the first screens. Null for other modules, which belong to the groups
 * below.
 */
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
  // Otherwise the sign-in page would load the large file that all screens share.
  if (isFor('otherSignIns') && id.includes('/src/platform/')) return 'hosts'
  if (!isFor('factory')) return null
  if (id.includes('/src/factory/')) return 'factory'
  return /\/src\/core\/(?:api|mirror|stores)\//.test(id) ? 'data' : 'controls'
}

/** A group for one of the first files. A module goes to the group with the highest priority. */
const groupOf = (name: string, priority: number) => ({
  debugName: name,
  name: (id: string, modules: Modules) => (firstFile(id, modules) === name ? name : null),
  priority,
})

let neededByWorkers: Set<string> | undefined

/** Returns the file for a module that many screens share: one for workers, another for the office. */
function sharedFile(id: string, modules: Modules): string | null {
  if (!/\/src\/(?:core\/(?:api|format)|platform|shell|ui)\/|lucide/.test(id)) return null
  neededByWorkers ??= withNeeded(
    WORKERS.flatMap(
      (folder) => modules.getModuleInfo(source(`${folder}/screens.ts`))?.dynamicallyImportedIds ?? [],
    ),
    modules,
  )
  return neededByWorkers.has(id) ? 'shared' : 'office'
}

const screenFolderOf = (id: string) =>
  /\/src\/(account|help|console|(?:personal|factory)\/[\w-]+)\//.exec(id)?.[1]!.replace('/', '-') ?? null

export const chunks = {
  groups: [
    groupOf('start', 9),
    groupOf('sign-in', 8),
    groupOf('pieces', 7),
    groupOf('home', 6),
    groupOf('hosts', 6),
    groupOf('controls', 5),
    groupOf('data', 5),
    groupOf('factory', 4),
    // Needed by every list that can be pulled down. Pickers are loaded with the first field that opens one.
    { name: 'kit', test: /\/vant\/es\/pull-refresh\//, priority: 4 },
    { name: 'pickers', test: /\/@?vant\//, minShareCount: 2, priority: 3 },
    { debugName: 'shared', name: sharedFile, minShareCount: 6, priority: 2 },
    { debugName: 'rooms', name: screenFolderOf, minShareCount: 3 },
  ],
}
