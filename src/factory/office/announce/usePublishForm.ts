/*
 * Holds the entry and open state of a form for a new notice, and passes `useSubmit` the callbacks
 * that validate, build, send and reset it. They read `entry` when they run, so they use its values
 * at that moment.
 */
import { reactive, ref } from 'vue'
import { announceApi } from '@/core/api/factory/office'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'

/**
 * A function, so that each reset gets a `teams` array of its own.
 */
const blankEntry = () => ({
  title: '',
  content: '',
  target: 'all' as 'all' | 'group',
  teams: [] as number[],
})

/** Form for a new notice. Closing the sheet keeps the text until the notice is published or queued. */
export function usePublishForm() {
  const entry = reactive(blankEntry())
  const isOpen = ref(false)
  const key = useWriteKey()
  const { busy, noResponse, faults, submit } = useSubmit<typeof entry>()
  const isToAll = () => entry.target === 'all'

  return reactive({
    entry,
    isOpen,
    busy,
    noResponse,
    faults,
    toggleTeam(id: number) {
      entry.teams = entry.teams.includes(id)
        ? entry.teams.filter((each) => each !== id)
        : [...entry.teams, id]
    },
    submit: () =>
      submit({
        wrong: () => ({
          title: !entry.title.trim() && '请输入公告标题',
          content: !entry.content.trim() && '请输入公告内容',
          teams: !isToAll() && !entry.teams.length && '请选择接收班组',
        }),
        // Teams chosen before switching to everyone stay in the entry, but are not sent.
        body: () => ({
          title: entry.title.trim(),
          content: entry.content.trim(),
          target_all: isToAll() ? (1 as const) : (0 as const),
          target_group_ids: isToAll() ? [] : entry.teams,
        }),
        key,
        send: (body, options) => announceApi.create(body, { ...options, summary: body.title }),
        close() {
          isOpen.value = false
          // Overwrites the fields in place, because the returned form refers to this same reactive
          // object.
          Object.assign(entry, blankEntry())
        },
        saved: () => toast.success('公告发布成功'),
        failed: '发布失败，请重试',
      }),
  })
}
export type PublishForm = ReturnType<typeof usePublishForm>
