/*
 * Runs one deletion per record id at a time, and passes the id to the caller only once the service
 * call has resolved.
 */
import { independentApi } from '@/core/api/independent'
import type { IndependentWorkRecord } from '@/core/model/independent'
import { useUserStore } from '@/core/stores/user'
import { confirmThen } from '@/ui/forms/ask'

/** Deletes a record after confirmation. The service keeps it for some days, so that it can be restored. */
export function useRecordDelete(deleted: (id: number) => void) {
  const user = useUserStore()
  // Ids from the first tap until the request ends: a second call for the same id returns at once,
  // while other records can still be deleted.
  const underway = new Set<number>()

  async function deleteRecord({ id }: IndependentWorkRecord) {
    if (underway.has(id)) return
    underway.add(id)
    const days = user.hasFactory ? 30 : 7
    try {
      await confirmThen(
        {
          title: '确认删除这条记录？',
          message: `删除后列表将不可见；系统将软删除，约 ${days} 天内可联系后台协助恢复，超过后将永久清除。此操作请确认无误。`,
          confirm: '确认删除',
          danger: true,
        },
        async () => {
          await independentApi.deleteRecord(id, { quiet: true })
          deleted(id)
        },
        { done: `已删除，${days} 天内可联系后台恢复`, failed: '删除失败，请重试' },
      )
    } finally {
      // Without this, a cancelled or failed deletion would block the id for later attempts.
      underway.delete(id)
    }
  }
  return { deleteRecord }
}
