import { expect, it } from 'vitest'
import type { RouteMeta } from 'vue-router'
import { appRoutes } from '@/shell/routing/routes'
import { canAccessMeta, filterMenu, isActiveEntry, pagePath, type FactoryMenuItem } from './factoryMenu'

const pages = new Map(
  appRoutes
    .find(({ path }) => path === '/factory')!
    .children!.map(({ path, meta }): [string, RouteMeta] => [`/factory/${path}`, meta ?? {}]),
)

function menuOf(role: string, keys: string[] = []) {
  const holds = (key: string) => role === 'boss' || keys.includes(key)
  const passes = (item: FactoryMenuItem) =>
    [item, pages.get(pagePath(item.path)) ?? {}].every((fields) => canAccessMeta(fields, role, holds))
  return filterMenu(passes).flatMap(({ items }) => items.map(({ label }) => label))
}

it.each([
  ['manager', '工资中心 公告推送 账期管理 账款提醒'],
  ['director', '工资中心 品质管理 品质看板 采购管理 销售管理 经营报表 账款提醒'],
  ['finance', '工资中心 采购管理 销售管理 经营报表 账期管理 账款提醒'],
  ['admin', '经营报表'],
  ['inspector', '品质管理 品质看板'],
  ['worker', '交接班'],
  ['leader', '交接班'],
  ['warehouse', ''],
])('without further rights, a %s is offered only what the page behind it admits', (role, labels) => {
  expect(menuOf(role).join(' ')).toBe(labels)
})

it('offers what a key opens to whoever holds it, and everything to the boss', () => {
  expect(menuOf('inspector', ['finance.report.view'])).toContain('会计凭证')
  expect(menuOf('manager', ['member_mgmt', 'product.read'])).toEqual(
    expect.arrayContaining(['人员管理', '产品管理']),
  )
  expect(menuOf('boss')).toEqual(
    filterMenu(() => true).flatMap(({ items }) => items.map(({ label }) => label)),
  )
})

it('marks the entry of a page, also on the pages below it', () => {
  const menu = filterMenu(() => true).flatMap(({ items }) => items)
  const activeOn = (path: string) =>
    menu.filter((item) => isActiveEntry(item, path)).map(({ label }) => label)
  expect(activeOn('/factory/staff/permissions')).toEqual(['人员管理', '角色与权限'])
  expect(activeOn('/factory/quality-dashboard')).toEqual(['品质管理', '品质看板'])
  expect(activeOn('/factory/reports')).toEqual(['经营报表'])
})
