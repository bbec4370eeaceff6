/*
 * Checks the factory menu against the app's real routes: what a member is offered, which entries
 * match the current page, and whether each page can be reached. Invented members go through
 * menuOf, which takes rights and most titles from the routes, so editing a route's meta can change
 * the labels expected here. The last test reads the source files from disk and must run in the
 * folder that contains src.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import type { Right } from '@/core/model/people/rights'
import type { FactoryRoleCode } from '@/core/model/user'
import { appRoutes } from '@/shell/routing/routes'
import { factoryMenu, isActiveEntry, isCurrentPage, menuOf } from './factoryMenu'

/**
 * Child routes have relative paths; the prefix makes the keys equal to the paths of the menu
 * entries.
 */
const pages = new Map(
  appRoutes
    .find(({ path }) => path === '/factory')!
    .children!.map(({ path, meta }) => [`/factory/${path}`, { path: `/factory/${path}`, meta: meta! }]),
)
/**
 * `limited` is spread before the later fields, so it can replace the two team fields but not the
 * role or the permission checks.
 */
const memberOf = (role: FactoryRoleCode, rights: Right[], limited = {}) => ({
  leadsTeamsOnly: false,
  teamRights: [],
  ...limited,
  userInfo: { factory_role: role },
  factoryInfo: null,
  isBoss: role === 'boss',
  hasFactory: true,
  hasPermission: (right: Right) => role === 'boss' || rights.includes(right),
  // Must stay the exact opposite of hasPermission, or a member could both have and lack a right.
  lacks: (right: Right) => role !== 'boss' && !rights.includes(right),
})
const itemsOf = (role: FactoryRoleCode, ...rights: Right[]) =>
  menuOf(memberOf(role, rights), (path) => pages.get(path)!).flatMap(({ items }) => items)
const menu = (role: FactoryRoleCode, ...rights: Right[]) =>
  itemsOf(role, ...rights)
    .map(({ label }) => label)
    .join(' ')

it('shows the pages that a person’s rights open, whatever the position', () => {
  expect(menu('worker')).toBe('交接班')
  expect(menu('leader')).toBe('交接班')
  expect(menu('warehouse')).toBe('')
  // Labels follow the order of the menu, not of the rights: purchase.read is given first, but its
  // page comes last.
  expect(menu('worker', 'purchase.read', 'quality.read')).toBe('品质管理 品质看板 交接班 采购管理')
  expect(menu('worker', 'workshop.manage')).toBe('组织架构 交接班')
  expect(menu('worker', 'role.manage')).toBe('角色管理 交接班')
  expect(menu('inspector', 'finance.report.view')).toContain('会计凭证')
  // The announcement entry also depends on the role, through its `only` condition.
  expect(menu('manager', 'payroll.review')).toBe('工资中心 公告推送')
  // A lower bound lets pages be added without changing this test.
  expect(itemsOf('boss').length).toBeGreaterThan(45)
})

// The rights are the same in each case; only the team limits differ.
it.each([
  ['everywhere', {}, '工作台 经营报表 年度报表 账期管理'],
  ['as the manager of some teams', { leadsTeamsOnly: true }, '工作台 账期管理'],
  ['within some teams', { teamRights: ['factory.reports.view'] }, '工作台 经营报表'],
])('a member with report rights %s sees only the reports that these rights open', (_, limited, offered) => {
  const member = memberOf('worker', ['factory.reports.view', 'reports-center.view'], limited)
  const labels = menuOf(member, (path) => pages.get(path)!).flatMap(({ items }) =>
    items.map(({ label }) => label),
  )
  // The pattern drops unrelated entries, such as 交接班, before comparing.
  expect(labels.filter((label) => /^(工作台|.*报表|账期管理)$/.test(label)).join(' ')).toBe(offered)
})

it('finds the entry of the current page by its path and query', () => {
  const entriesFor = (path: string, query = {}) =>
    itemsOf('boss')
      .flatMap((item) => [item, ...(item.children ?? [])])
      .filter((item) => isCurrentPage(item.path, { path, query }))
      .map(({ label }) => label)
  expect(entriesFor('/factory/staff/permissions')).toEqual(['角色与权限'])
  // An address matches if its own parameters do, so the extra `tab` is ignored. 经营报表 has no
  // parameters and matches too, while the other two groups don't.
  expect(entriesFor('/factory/reports', { group: 'trade', tab: 'sales' })).toEqual(['经营报表', '采购与销售'])
})

it('marks the entry of a page, also on the pages below it', () => {
  const activeOn = (path: string) =>
    itemsOf('boss')
      .filter((item) => isActiveEntry(item, path))
      .map(({ label }) => label)
  // "/factory/staff" is active as well, because the current path continues it after "/".
  expect(activeOn('/factory/staff/permissions')).toEqual(['人员管理', '角色与权限'])
  // Here the path continues "/factory/quality" after "-".
  expect(activeOn('/factory/quality-dashboard')).toEqual(['品质管理', '品质看板'])
  expect(activeOn('/factory/reports')).toEqual(['经营报表'])
})

it('every page is in the menu or linked from another page', () => {
  // Core files and specs are left out, so a path mentioned only there doesn't count as a link.
  const screens = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(ts|vue)$/.test(file) && !/^core|spec\.ts$/.test(file))
    .map((file) => readFileSync(`src/${file}`, 'utf8'))
    .join('\n')
  // A parameter such as ":id" becomes a literal "$", which finds links built as "/${id}". The
  // lookahead keeps "/factory/quality" from matching inside "/factory/quality-dashboard".
  const isLinked = (path: string) => new RegExp(`${path.replace(/:\w+/, '\\$')}(?![\\w-])`).test(screens)
  const listed = factoryMenu.flatMap(({ items }) => items.flatMap((item) => [item, ...(item.children ?? [])]))
  const inMenu = new Set(listed.map(({ path }) => path.split('?')[0]))
  // Comparing with an empty list makes a failure name the unreachable pages.
  expect([...pages.keys()].filter((path) => !inMenu.has(path) && !isLinked(path))).toEqual([])
})
