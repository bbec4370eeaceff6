import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { errorText } from '@/core/http/errors'
import { useUserStore } from '@/core/stores/user'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { isBookSent } from '../bookSent'

/** Joining a factory by its code, and founding one. */
export function useFactoryEntry() {
  const router = useRouter()
  const user = useUserStore()

  /** Why the code was refused stands under it until the next attempt. */
  const joinError = ref('')
  // The shell takes whoever has joined into the factory, also when the service hears of it later.
  const joining = useFormSheet({
    fields(code?: string) {
      joinError.value = ''
      return { code: code ?? '' }
    },
    wrong: ({ code }) => (joinError.value = code.trim().length === 6 ? '' : '请输入6位邀请码'),
    confirm: isBookSent,
    body: ({ code }) => code.trim(),
    async send(code, options) {
      try {
        return await factoryApi.join(code, options)
      } catch (failure) {
        joinError.value = errorText(failure, '加入失败，请检查邀请码')
        throw failure
      }
    },
    done: '加入成功！',
    failed: '加入失败，请检查邀请码',
  })

  const founding = useFormSheet({
    fields: () => ({ name: '' }),
    wrong: ({ name }) => !name.trim() && '请输入工厂名称',
    confirm: isBookSent,
    body: ({ name }) => ({ factory_name: name.trim() }),
    send: factoryApi.createFactory,
    async saved({ factory_id, factory_name }, body) {
      user.setFactoryInfo({ id: factory_id, name: factory_name || body.factory_name, role: 'boss' })
      await router.push('/factory/dashboard')
    },
    done: '工厂创建成功！正在进入管理模式',
    failed: '创建失败',
  })
  return { joining, joinError, founding }
}
