import { useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { useUserStore } from '@/core/stores/user'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { confirmEnteringFactory } from '../confirmEnteringFactory'

/** Forms for joining a factory by code and for founding one. Both first upload the person's own entries. */
export function useFactoryEntry() {
  const router = useRouter()
  const user = useUserStore()

  // The shell opens the factory once the service has accepted the code, even if the request was queued.
  const joining = useFormSheet({
    fields: (code?: string) => ({ code: code ?? '' }),
    wrong: ({ code }) => ({ code: code.trim().length !== 6 && '请输入6位邀请码' }),
    confirm: () => confirmEnteringFactory(router),
    body: ({ code }) => code.trim(),
    send: factoryApi.join,
    done: '加入成功！',
    failed: '加入失败，请检查邀请码',
    showError: (text): boolean => joining.refuse({ code: text }),
  })

  const founding = useFormSheet({
    fields: () => ({ name: '' }),
    wrong: ({ name }) => ({ name: !name.trim() && '请输入工厂名称' }),
    confirm: () => confirmEnteringFactory(router, 'found'),
    body: ({ name }) => ({ factory_name: name.trim() }),
    send: factoryApi.createFactory,
    async saved({ factory_id, factory_name }, body) {
      user.setFactoryInfo({ id: factory_id, name: factory_name || body.factory_name, role: 'boss' })
      await router.push('/factory/dashboard')
    },
    done: '工厂创建成功！正在进入管理模式',
    failed: '创建失败',
  })
  return { joining, founding }
}
