// merges the files of facade operations by subject
import ts from 'typescript'
import { execSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync, rmSync } from 'node:fs'
import { dirname, posix } from 'node:path'
/**
 * Paths are relative to the working directory, so the script has to run from the root of the
 * repository.
 */
const A = 'src/core/api/'
const merge = {
  people: ['factory/people','staff','permissions','attendance','contracts','reputation','workReports'],
  pay: ['factory/pay','salaryRate','salaryReport','factoryBorrowing'],
  work: ['factory/work','dispatch','tickets','quality','productionChain'],
  stock: ['factory/stock','factory/equipment','warehouse','scrap','traceability'],
  trade: ['factory/trade','trade','accountPeriod'],
  books: ['finance','factoryBookkeeping'],
  reports: ['reports'],
  office: ['factory/office','announce'],
}
/**
 * Maps each old file to its merged one, such as `src/core/api/staff.ts` to
 * `src/core/api/factory/people.ts`.
 */
const to = {}
for (const [s, l] of Object.entries(merge)) for (const f of l) to[A + f + '.ts'] = `${A}factory/${s}.ts`
/**
 * Takes a file apart into its imports, the names it declares at the top level, and its body, which
 * is the text after the last import.
 */
const split = (file) => {
  const text = readFileSync(file, 'utf8'), sf = ts.createSourceFile(file, text, ts.ScriptTarget.Latest, true)
  const imports = [], names = new Set(); let start = 0
  for (const st of sf.statements) {
    if (ts.isImportDeclaration(st)) {
      start = st.end
      const c = st.importClause, spec = st.moduleSpecifier.text
      // Relative paths are resolved to paths from the root, so that imports from different folders
      // can be compared; others stay as written.
      const abs = spec.startsWith('.') ? posix.normalize(posix.join(dirname(file), spec)) : spec
      const typeOnly = !!c?.isTypeOnly || c?.phaseModifier === ts.SyntaxKind.TypeKeyword
      if (c?.namedBindings && ts.isNamespaceImport(c.namedBindings)) imports.push({ abs, ns: c.namedBindings.name.text })
      else for (const e of c?.namedBindings?.elements ?? []) imports.push({ abs, typeOnly: typeOnly || e.isTypeOnly, text: e.propertyName ? `${e.propertyName.text} as ${e.name.text}` : e.name.text })
      // Default imports aren't carried over, so one ends the script before any git command has
      // run.
      if (c?.name) throw new Error('default import ' + file)
    } else {
      if (st.name?.text) names.add(st.name.text)
      if (ts.isVariableStatement(st)) for (const d of st.declarationList.declarations) if (ts.isIdentifier(d.name)) names.add(d.name.text)
    }
  }
  return { imports, names, body: text.slice(start).trim() }
}
for (const [s, l] of Object.entries(merge)) {
  const out = `${A}factory/${s}.ts`, files = l.map((f) => A + f + '.ts'), seen = new Map(), bodies = [], by = new Map()
  for (const f of files) {
    let { imports, names, body } = split(f)
    for (const n of names) {
      // Two files of a group declare the same name, so the later one is renamed after its file:
      // `getList` in `staff.ts` becomes `staffGetlist`.
      if (seen.has(n)) {
        const fresh = f.split('/').pop().replace('.ts', '') + n[0].toUpperCase() + n.slice(1).toLowerCase()
        console.log('CLASH', s, n, f, seen.get(n), '->', fresh)
        // Leaves alone what follows a dot or a quote, and what stands before a colon, so members
        // and property keys keep their names.
        body = body.replace(new RegExp(`(?<![.\\w'])${n}\\b(?!['?]?:)`, 'g'), fresh)
      }
      seen.set(n, f)
    }
    bodies.push(body)
    for (const i of imports) {
      const abs = i.abs.startsWith('src/') ? i.abs : i.abs
      const goal = to[abs + '.ts']?.replace(/\.ts$/, '') ?? abs
      // The imported file ends up in this same file, so the import falls away.
      if (goal + '.ts' === out) continue
      const e = by.get(goal) ?? { types: new Set(), values: new Set(), ns: new Set() }
      if (i.ns) e.ns.add(i.ns); else (i.typeOnly ? e.types : e.values).add(i.text)
      by.set(goal, e)
    }
  }
  const lines = []
  for (const [goal, e] of by) {
    let spec = goal.startsWith('src/') ? posix.relative(dirname(out), goal) : goal
    if (goal.startsWith('src/') && !spec.startsWith('.')) spec = './' + spec
    for (const n of e.ns) lines.push(`import * as ${n} from '${spec}'`)
    // A name needed both as a value and as a type is imported once, as a value. Values `a` with
    // types `a` and `B` give `{ a, type B }`; types alone give `import type`.
    const both = [...e.values, ...[...e.types].filter((t) => !e.values.has(t)).map((t) => (e.values.size ? `type ${t}` : t))]
    if (both.length) lines.push(`import ${e.values.size ? '' : 'type '}{ ${both.join(', ')} } from '${spec}'`)
  }
  // Written beside the target, because the target may itself be one of the files being merged.
  writeFileSync(out + '.new', lines.join('\n') + '\n\n' + bodies.join('\n\n') + '\n')
}
for (const [s, l] of Object.entries(merge)) {
  const out = `${A}factory/${s}.ts`
  // If the target doesn't exist yet, the first file of the group is renamed to it; the others are
  // then removed. Their contents are already in the `.new` file, which replaces the target
  // afterwards.
  for (const f of l) if (A + f + '.ts' !== out) execSync(existsSync(out) || execSync(`git ls-files ${out}`).length ? `git rm -qf ${A + f}.ts` : `git mv ${A + f}.ts ${out}`)
  execSync(`mv ${out}.new ${out} && git add ${out}`)
}
/**
 * Listed after the moves, so that the merged files are included and the removed ones are not.
 */
const files = execSync('git ls-files src service e2e', { encoding: 'utf8' }).trim().split('\n').filter((f) => /\.(ts|vue)$/.test(f))
for (const f of files) {
  const text = readFileSync(f, 'utf8')
  // Points quoted paths at the merged files and keeps their style: `'@/core/api/staff'` becomes
  // `'@/core/api/factory/people'`, and a relative path stays relative.
  let changed = text.replace(/'((?:\.\.?|@)\/[^'\n]*)'/g, (w, spec) => {
    const abs = spec.startsWith('@/') ? 'src/' + spec.slice(2) : posix.normalize(posix.join(dirname(f), spec))
    const goal = to[abs + '.ts']
    if (!goal || goal === abs + '.ts') return w
    const g = goal.replace(/\.ts$/, '')
    if (spec.startsWith('@/')) return `'@/${g.slice(4)}'`
    let rel = posix.relative(dirname(f), g); if (!rel.startsWith('.')) rel = './' + rel
    return `'${rel}'`
  })
  // two imports of one module become one
  const re = /^import (type )?\{([^}]*)\} from '([^']+)'\n/gm, first = new Map()
  // Groups the imports by path, since files that were imported separately may now be one.
  for (const m of changed.matchAll(re)) first.set(m[3], [...(first.get(m[3]) ?? []), m])
  for (const [spec, ms] of first) if (ms.length > 1 && /core\/api\/factory|^\.\/\w+$|^\.\.\//.test(spec)) {
    // Names from an `import type` get their own `type` mark, so that they can share a line with
    // values. If all of them are types, the mark moves back to the front.
    const parts = ms.flatMap((m) => m[2].split(',').map((x) => x.trim()).filter(Boolean).map((x) => (m[1] ? (x.startsWith('type ') ? x : 'type ' + x) : x)))
    const allTypes = parts.every((x) => x.startsWith('type '))
    const uniq = [...new Set(parts)]
    const line = `import ${allTypes ? 'type ' : ''}{ ${uniq.map((x) => (allTypes ? x.slice(5) : x)).join(', ')} } from '${spec}'\n`
    // The first import becomes the joined line, and the others are deleted.
    ms.forEach((m, i) => (changed = changed.replace(m[0], i ? '' : line)))
  }
  if (changed !== text) writeFileSync(f, changed)
}
