/*
 * Runs `useSkillTags` with the save call and failure toast under the tests' control. Most cases
 * pass a loaded or failed state, call `add`, then compare the visible tags with the lists sent to
 * the mock. The mock and the spy are shared, so they are cleared before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { WorkProfileStats } from '@/core/model/independent'
import type { Loaded } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { readTags, useSkillTags } from './useSkillTags'

/**
 * Hoisted because `vi.mock` moves above the imports, where an ordinary constant wouldn't be
 * initialised yet.
 */
const save = vi.hoisted(() => vi.fn<(body: { skill_tags: string }) => Promise<void>>())
vi.mock('@/core/api/independent', () => ({ independentApi: { updateProfileSkills: save } }))
/**
 * A timer fires after pending promise callbacks, so by then the save loop and Vue's watchers have
 * run.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
const fail = vi.spyOn(toast, 'fail')

const statsWith = (tags: string[]) => ({ skill_tags: JSON.stringify(tags) }) as WorkProfileStats
const sent = () => save.mock.calls.map(([{ skill_tags }]) => JSON.parse(skill_tags) as string[])

beforeEach(() => {
  save.mockReset().mockResolvedValue()
  fail.mockClear()
})

it('sends nothing before the tags are loaded', () => {
  const skills = useSkillTags({ error: new Error('网络错误') })
  expect(skills.tags).toBeUndefined()
  expect(skills.add('钻床')).toBe(false)
  expect(save).not.toHaveBeenCalled()
})

it('saves a tag added during a save afterwards, and keeps it when older tags are loaded meanwhile', async () => {
  const stats = reactive<Loaded<WorkProfileStats>>({ data: statsWith(['钻床']) })
  const skills = useSkillTags(stats)
  let response = () => {}
  // The first save stays pending until `response()` is called, so 焊接 is added while it runs.
  save.mockReturnValueOnce(new Promise((resolve) => (response = resolve)))
  skills.add(' 打磨 ')
  skills.add('焊接')
  expect(sent()).toEqual([['钻床', '打磨']])
  stats.data = statsWith(['钻床', '打磨'])
  await settled()
  expect(skills.tags).toEqual(['钻床', '打磨', '焊接'])
  response()
  await settled()
  expect(sent()[1]).toEqual(['钻床', '打磨', '焊接'])
  // No save is running now, so newly loaded data replaces the local list.
  stats.data = statsWith(['别处改的'])
  await settled()
  expect(skills.tags).toEqual(['别处改的'])
})

it.each([
  [' 1 ', '该技能已存在'],
  ['  ', '请输入技能名称'],
  ['新', '最多添加10个技能标签'],
])('rejects "%s" as an eleventh tag', (typed, message) => {
  // Spreading the string gives ten one-character tags, exactly the limit. ' 1 ' is trimmed and
  // reported as a duplicate, since that check comes before the limit.
  const skills = useSkillTags({ data: statsWith([...'0123456789']) })
  expect(skills.add(typed)).toBe(false)
  expect(fail).toHaveBeenCalledWith(message)
  expect(save).not.toHaveBeenCalled()
})

it('reads anything but a list as no tags', () => {
  expect(['', '{', '{"a":1}', undefined].map(readTags)).toEqual([[], [], [], []])
})
