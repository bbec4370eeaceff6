import { computed, reactive, shallowRef, watch } from 'vue'
import { independentApi } from '@/core/api/independent'
import { errorText } from '@/core/http/errors'
import type { WorkProfileStats } from '@/core/model/independent'
import { useFaults } from '@/ui/forms/faults'
import { confirmed } from '@/ui/forms/ask'
import type { Loaded } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'

const MAX_TAGS = 10

/** Parses the stored tags. Anything but a list gives an empty list. */
export function readTags(text: string | undefined): string[] {
  try {
    const tags: unknown = JSON.parse(text ?? '')
    return Array.isArray(tags) ? tags : []
  } catch {
    return []
  }
}

/**
 * A worker's skill tags, stored as one list that can be changed once it is loaded. Saves run one after
 * another so that the latest list wins; if saving fails, that list stays visible until the profile is loaded
 * again.
 */
export function useSkillTags(stats: Loaded<WorkProfileStats>) {
  /** The list as changed here, until the profile is loaded again. */
  const changed = shallowRef<string[]>()
  const tags = computed(() => changed.value ?? (stats.data && readTags(stats.data.skill_tags)))
  const isSaving = shallowRef(false)
  const { faults, refuse } = useFaults<{ tag: string }>()
  watch(
    () => stats.data,
    () => {
      if (!isSaving.value) changed.value = undefined
    },
  )

  async function save(list: string[]) {
    changed.value = list
    if (isSaving.value) return
    isSaving.value = true
    try {
      let sent: string[] | undefined
      while (sent !== changed.value) {
        sent = changed.value
        await independentApi.updateProfileSkills({ skill_tags: JSON.stringify(sent) }, { quiet: true })
      }
      toast.success('技能标签已更新')
    } catch (failure) {
      toast.fail(errorText(failure, '技能标签没有保存'))
    } finally {
      isSaving.value = false
    }
  }

  /** Returns false if the tag is invalid or the tags aren't loaded yet. */
  function add(typed: string): boolean {
    const [tag, currentTags] = [typed.trim(), tags.value]
    if (!currentTags) return false
    const wrong =
      (!tag && '请输入技能名称') ||
      (currentTags.includes(tag) && '该技能已存在') ||
      (currentTags.length >= MAX_TAGS && `最多添加${MAX_TAGS}个技能标签`)
    if (refuse({ tag: wrong })) return false
    void save([...currentTags, tag])
    return true
  }

  async function remove(tag: string) {
    if (!(await confirmed({ title: '确认', message: '确定要删除该技能标签吗？', danger: true }))) return
    if (tags.value) await save(tags.value.filter((each) => each !== tag))
  }
  return reactive({ tags, isSaving, faults, add, remove })
}
