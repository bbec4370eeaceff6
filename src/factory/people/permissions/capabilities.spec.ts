/*
 * Checks how permission keys become readable labels, both inside error messages and in lists
 * grouped by module.
 */
import { expect, it } from 'vitest'
import { ApiError } from '@/core/http/errors'
import { actionLabel, byModule, humanizePermissionError, keyLabel, moduleLabel } from './capabilities'

// Keys are replaced only in some wordings: after "缺少" or "见" the text stays as it is. Unknown keys
// get a general name, and an empty message gives the fallback.
it.each([
  ['无权授予：quality.check.create', '没有“发起质量检验”授权'],
  ['保存失败，权限: moon.read，请重试', '保存失败，没有“未命名功能”授权，请重试'],
  ['无权授予：member_mgmt', '没有“管理人员”授权'],
  ['您没有 Warehouse.read 的授权', '您没有 该功能 的授权'],
  ['缺少 finance.report.view', '缺少 finance.report.view'],
  ['见 my.sales.read', '见 my.sales.read'],
  ['没有权限进行此操作', '没有权限进行此操作'],
  ['', '权限保存失败'],
])('shows the message "%s" as "%s"', (message, shown) => {
  expect(humanizePermissionError(new ApiError(message), '权限保存失败')).toBe(shown)
})

// Every plain object inherits `constructor`, so a bare property lookup would find a function
// instead of no label.
it('labels known keys, and uses general labels for others, such as "constructor"', () => {
  expect([keyLabel('constructor'), moduleLabel('moon'), actionLabel(undefined)]).toEqual([
    '未命名功能',
    '其他功能',
    '操作',
  ])
  const entry = (key: string, module: string) => ({ key, module, action: 'read', default_scope: 'factory' })
  // The two sales entries are apart in the input but must end up in one group, in their original
  // order.
  const groups = byModule([
    entry('sales.read', 'sales'),
    entry('bom.read', 'bom'),
    entry('sales.create', 'sales'),
  ])
  expect(groups.map(({ label, entries }) => [label, entries.map(({ label }) => label)])).toEqual([
    ['销售', ['查看销售', '新增销售']],
    ['配方', ['查看物料配方']],
  ])
})
