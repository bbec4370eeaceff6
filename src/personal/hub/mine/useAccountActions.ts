import { ref } from 'vue'
import { independentApi } from '@/core/api/independent'
import { todayIsoDate } from '@/core/format/dates'
import { errorText } from '@/core/http/errors'
import { clearLocalDatabase } from '@/core/mirror/localDatabase'
import { flushOutboxWhole, forgetOutbox, hasUnsettledOutbox, listOutboxItems } from '@/core/outbox/outbox'
import { writeTitle } from '@/shell/outbox-pending/pendingWrites'
import { NotSaved, saveTextFile } from '@/platform/device/files'
import { confirmed } from '@/ui/forms/ask'
import { signOut } from '@/ui/forms/signOut'
import { toast } from '@/ui/overlays/toast'

/** As long as somebody who wants to leave waits for a service that may not answer. */
const LEAVING_MS = 1500

type Action = 'export' | 'logout' | 'delete'

/** Taking one's data along, and ways out of the account. */
export function useAccountActions() {
  const doing = ref<Action>()
  const oneAtATime = (action: Action, act: () => Promise<unknown>) => async () => {
    if (doing.value) return
    doing.value = action
    await act().finally(() => (doing.value = undefined))
  }

  async function exportData() {
    try {
      const data = await independentApi.exportPersonalData()
      const name = `personal-data-${todayIsoDate()}.json`
      const saved = await saveTextFile(JSON.stringify(data, null, 2), name, 'application/json;charset=utf-8')
      if (saved) toast.success('导出成功')
      else toast.info('已取消导出')
    } catch (failure) {
      if (failure instanceof NotSaved) toast.info(failure.message)
      else toast.fail('导出失败')
    }
  }

  async function logout() {
    const first = () =>
      Promise.race([
        independentApi.logout().catch(() => undefined),
        new Promise((late) => setTimeout(late, LEAVING_MS)),
      ])
    await signOut({ question: { title: '确认退出', message: '确定要退出登录吗？' }, first })
  }

  /** Wages entered here are kept by the service, also after the account; what it has not got by then is lost. */
  async function isOutboxSettled() {
    await flushOutboxWhole()
    const left = (await listOutboxItems()).filter((item) => hasUnsettledOutbox([item]))
    if (!left.length) return true
    return confirmed({
      title: `还有 ${left.length} 条单据未入账`,
      message: `${left.map(writeTitle).slice(0, 5).join('\n')}\n现在注销，这些记录将会丢失。请先联网，等它们上传后再注销。`,
      confirm: '仍然注销',
      cancel: '先不注销',
      danger: true,
    })
  }

  async function deleteAccount() {
    const isSure = await confirmed({
      title: '确认注销',
      message:
        '注销后个人信息将按法律规定删除或匿名化；依法需要留存的工资、财务等记录除外。建议先导出数据再注销。确定要注销吗？',
      confirm: '确认注销',
      danger: true,
    })
    if (!isSure || !(await isOutboxSettled())) return
    try {
      await independentApi.deleteAccount()
    } catch (failure) {
      toast.fail(errorText(failure, '注销失败，请重试'))
      return
    }
    await forgetOutbox()
      .then(clearLocalDatabase)
      .catch(() => undefined)
    toast.success('账号已注销')
    await signOut()
  }

  return {
    doing,
    handleExportData: oneAtATime('export', exportData),
    handleLogout: oneAtATime('logout', logout),
    handleDeleteAccount: oneAtATime('delete', deleteAccount),
  }
}
