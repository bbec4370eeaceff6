import { useRouter } from 'vue-router'
import { factoryApi } from '@/core/api/factory'
import { flushOutbox } from '@/core/outbox/outbox'
import { useUserStore } from '@/core/stores/user'
import { hardNavigate } from '@/platform/page/address'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Joining a factory by its code, and founding one. What waits to be sent belongs to the books until then, and goes first. */
export function useFactoryEntry() {
  const router = useRouter()
  const user = useUserStore()

  const joining = useFormSheet({
    fields: (code?: string) => ({ code: code ?? '' }),
    wrong: ({ code }) => code.trim().length !== 6 && '请输入6位邀请码',
    body: ({ code }) => code.trim(),
    async send(code, options) {
      await flushOutbox()
      return factoryApi.join(code, options)
    },
    saved({ factory_id, factory_name, role }) {
      user.setFactoryInfo({ id: factory_id, name: factory_name, role: role ?? 'worker' })
      // The whole application starts again, in the factory.
      setTimeout(() => hardNavigate('/factory/worker-home'), 500)
    },
    done: '加入成功！',
    failed: '加入失败，请检查邀请码',
  })

  const founding = useFormSheet({
    fields: () => ({ name: '' }),
    wrong: ({ name }) => !name.trim() && '请输入工厂名称',
    body: ({ name }) => ({ factory_name: name.trim() }),
    async send(body, options) {
      await flushOutbox()
      return factoryApi.createFactory(body, options)
    },
    async saved({ factory_id, factory_name }, body) {
      user.setFactoryInfo({ id: factory_id, name: factory_name || body.factory_name, role: 'boss' })
      await router.push('/factory/dashboard')
    },
    done: '工厂创建成功！正在进入管理模式',
    failed: '创建失败',
  })
  return { joining, founding }
}
