/*
 * Carries out the account actions of the personal page: saving an export, signing out and deleting
 * the account. They share one `doing` state, which blocks a second action until the first has
 * ended. Deletion is a fixed sequence: confirm, upload what waits, delete at the service, clear
 * local data, then sign out.
 */
import { ref } from 'vue'
import { salaryReportApi } from '@/core/api/factory/pay'
import { independentApi } from '@/core/api/independent'
import { todayIsoDate } from '@/core/format/dates'
import { errorText } from '@/core/http/errors'
import { clearLocalDatabase } from '@/core/mirror/localDatabase'
import { flushOutboxWhole, forgetOutbox, hasUnsettledOutbox, listOutboxItems } from '@/core/outbox/outbox'
import { useUserStore } from '@/core/stores/user'
import { writeTitle } from '@/shell/outbox-pending/pendingWrites'
import { SaveError, saveTextFile } from '@/platform/device/files'
import { confirmed } from '@/ui/forms/ask'
import { signOut } from '@/ui/forms/signOut'
import { toast } from '@/ui/overlays/toast'

/** How long signing out and deleting the account wait for a service that may not respond. */
const SERVICE_TIMEOUT_MS = 1500
/**
 * Turns both a failure and a late answer into undefined, so callers can't tell them apart. The
 * request itself isn't cancelled and may still take effect after the time is up.
 */
const withTimeout = <T>(response: Promise<T>) =>
  Promise.race([
    response.catch(() => undefined),
    new Promise<undefined>((late) => setTimeout(late, SERVICE_TIMEOUT_MS)),
  ])

type Action = 'export' | 'logout' | 'delete'

/**
 * Functions that export personal data, sign out, and delete the account. Only one runs at a time; the last two
 * ask for confirmation.
 */
export function useAccountActions() {
  const doing = ref<Action>()
  const oneAtATime = (action: Action, act: () => Promise<unknown>) => async () => {
    if (doing.value) return
    doing.value = action
    // Clears the state after a failure too; otherwise one error would block all three actions.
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
      // A SaveError brings its own text for the user; other failures, such as a failed request,
      // get the general message.
      if (failure instanceof SaveError) toast.info(failure.message)
      else toast.fail('导出失败')
    }
  }

  async function logout() {
    const first = () => withTimeout(independentApi.logout())
    await signOut({ question: { title: '确认退出', message: '确定要退出登录吗？' }, first })
  }

  /** Uploads all waiting entries. Returns false if some remain and the user doesn't want to lose them. */
  async function settleOutbox() {
    await flushOutboxWhole()
    // The check takes a list, so it is called with one item at a time to find out which ones are
    // unsettled.
    const unsent = (await listOutboxItems()).filter((item) => hasUnsettledOutbox([item]))
    if (!unsent.length) return true
    // The title counts all unsent entries but the message names at most five: with 7 waiting, it
    // says 7 and lists 5.
    return confirmed({
      title: `还有 ${unsent.length} 条单据未入账`,
      message: `${unsent.map(writeTitle).slice(0, 5).join('\n')}\n现在注销，这些记录将会丢失。请先联网，等它们上传后再注销。`,
      confirm: '仍然注销',
      cancel: '先不注销',
      danger: true,
    })
  }

  /** Names what is lost with the account: the boss's own factory, and payslips from all factories. */
  async function lossText() {
    const { isBoss, factoryInfo } = useUserStore()
    const past = await withTimeout(salaryReportApi.getPastWages())
    const factoryName = factoryInfo?.name
    // The set removes repeats, for example when the current factory also appears among past wages.
    // If those can't be loaded in time, a member's current factory is still named.
    const payers = new Set([
      !isBoss && factoryName,
      ...(past?.list ?? []).map(({ factory_name }) => factory_name),
    ])
    const names = [...payers].filter(Boolean).map((name) => `「${name}」`)
    // Parts that don't apply are left as falsy values, which the caller filters out before joining
    // the lines.
    return [
      isBoss && factoryName && `您的工厂「${factoryName}」会一起关闭；有过其他成员的工厂不能注销。`,
      names.length && `您在${names.join('')}的工资和工资条以后都看不到了，没结清的请先结清。`,
    ]
  }

  async function deleteAccount() {
    const isSure = await confirmed({
      title: '确认注销',
      message: [
        ...(await lossText()),
        '注销后个人信息将按法律规定删除或匿名化；依法需要留存的工资、财务等记录除外。建议先导出数据再注销。确定要注销吗？',
      ]
        .filter(Boolean)
        .join('\n'),
      confirm: '确认注销',
      danger: true,
    })
    // Uploading starts only after the first confirmation, and declining either question ends here
    // with the account untouched.
    if (!isSure || !(await settleOutbox())) return
    try {
      await independentApi.deleteAccount()
    } catch (failure) {
      toast.fail(errorText(failure, '注销失败，请重试'))
      return
    }
    // Local data goes only after the service has deleted the account, so a refusal above leaves it
    // in place. Errors are ignored here because the account is already gone and signing out must
    // still follow.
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
