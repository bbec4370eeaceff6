/*
 * Tests how the boss changes the organisation of a factory: lending a person to another team,
 * deleting a team, and adding a workshop. The changes are made by clicking through the page, and
 * the service is then asked for the result, so that it is known to be stored and not only
 * displayed. The tests use different teams, and take names or records from the service before they
 * change anything.
 */
import { expect, it } from 'vitest'
import { button, people, waitForToast, useApp } from './support'

const app = useApp()

/**
 * Names only a few fields. The comparison of the lists at the end covers whatever the service
 * sends, including fields that aren't listed here.
 */
interface Output {
  id: number
  amount?: number
  total_amount?: number
}

it('moves a person to another team with records, wages and a wage tier', async () => {
  const worker = people.factoryWorker
  const records = () => app.request<{ list: Output[] }>(worker, '/factory/records?pageSize=500')
  const before = await records()
  // Comparing the records before and after would prove little if there were hardly any.
  expect(before.list.length).toBeGreaterThan(5)
  const id = Number((await app.signIn(worker)).user.id)

  const page = await app.open('/factory/staff/groups', { as: people.boss, width: 1280 })
  const tree = page.getByRole('navigation', { name: '组织架构' })
  await tree.getByRole('button', { name: /^包装组/ }).click()
  await button(page, '借调人员').click()
  await tree.getByRole('button', { name: /^冲压一组/ }).click()
  await button(page, '陈阿秀').click()
  await button(page, '借调到「包装组」').click()
  // Without the tiers, nothing can be submitted: the person would have no prices.
  await page.route('**/api/salary-rate/tiers', (route) => route.abort(), { times: 1 })
  await button(page, '确认借调').click()

  const wizard = page.getByRole('dialog', { name: '到岗档位 · 陈阿秀' })
  await wizard.getByText('档位和产品加载失败').waitFor()
  // The failed request must block the confirmation. Since the route aborts just one request,
  // loading again succeeds.
  expect(await button(page, '确认档位').isDisabled()).toBe(true)
  await button(page, '重新加载').click()
  // A new team doesn't change the wage, so the current tier is selected.
  await wizard.getByRole('radio', { checked: true }).waitFor({ state: 'attached' })
  await wizard.getByText('大师傅').click()
  await button(page, '确认档位').click()
  await waitForToast(page, '档位已定，已继承本组产品')
  await page.getByRole('heading', { name: '包装组' }).waitFor()
  await button(page, '陈阿秀').waitFor()

  const { list } = await app.request<{ list: object[] }>(people.boss, `/factory/staff?keyword=${id}`)
  expect(list).toMatchObject([{ group_name: '包装组', tier_name: '大师傅' }])
  // Neither the move nor the new tier may change existing records: they stay with the person, with
  // the same amounts.
  expect(await records()).toEqual(before)
})

it('lets people of a deleted team be assigned again, and adds workshops next to each other', async () => {
  const page = await app.open('/factory/staff/groups', { as: people.boss })
  await button(page, '冲压二组').click()
  await page.getByRole('heading', { name: '冲压二组' }).waitFor()
  const { list } = await app.request<{ list: { name: string; group_name: string }[] }>(
    people.boss,
    '/factory/staff?pageSize=1000',
  )
  // The name has to be read before the team is deleted, as afterwards nobody can be found by this
  // team.
  const { name } = list.find(({ group_name }) => group_name === '冲压二组')!
  await button(page, '更多').click()
  await button(page, '删除此节点').click()
  await button(page, '确认删除').click()

  // Deleting a team leads to the workshop above it, so the person is added there and not to
  // another team.
  await page.getByRole('heading', { name: '冲压车间' }).waitFor()
  await button(page, '添加人员').click()
  await page.getByRole('searchbox', { name: '搜索姓名或手机号' }).fill(name)
  await button(page, new RegExp(`^${name}`)).click()
  await waitForToast(page, `已将 ${name} 加入本组`)
  // Skipping the tier needs a second confirmation. The person must be in the group all the same.
  await button(page, '暂不设置').click()
  await button(page, '仍关闭').click()
  await button(page, name).waitFor()

  // A new workshop is on the same level as the first.
  await button(page, '组织架构').click()
  await button(page, '添加分支').click()
  await page.getByLabel('名称').fill('喷涂车间')
  await button(page, '确定').click()
  await waitForToast(page, '创建成功')
  const tree = await app.request<{ name: string }[]>(people.boss, '/factory/groups/tree')
  // Only the names of the outermost nodes are compared, so a workshop created inside another one
  // would be missing here.
  expect(tree.map((node) => node.name)).toEqual(['冲压车间', '装配车间', '喷涂车间'])
})
