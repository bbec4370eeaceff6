import { useRouter } from 'vue-router'
import { salaryRateApi } from '@/core/api/factory/pay'
import { staffApi } from '@/core/api/factory/people'
import { factoryToday } from '@/core/format/dates'
import type { StaffMember, NewStaff } from '@/core/model/people/staff'
import { useMayOpen } from '@/shell/routing/access'
import { ask } from '@/ui/forms/ask'
import { useFormSheet } from '@/ui/forms/useFormSheet'

/** Password of new employees and after a reset. They must change it at the next sign-in. */
export const defaultInitialPassword = import.meta.env.VITE_INITIAL_PASSWORD || '90817263'

const WIZARD = '/factory/salary-wizard'

interface Added {
  name: string
  person: StaffMember
  /** Name of the chosen wage tier. `isBound` tells whether the person was assigned to it. */
  tier: string
  isBound: boolean
}

/** Message after adding a person: the sign-in details to pass on, and what is left to do. */
function welcomeText({ name, person, tier, isBound }: Added) {
  const number = person.permanent_id || person.id || '未知'
  const lines = [
    `员工「${name}」已加入工厂。`,
    '',
    `工号：${number}`,
    `默认密码：${defaultInitialPassword}`,
    '',
  ]
  if (isBound)
    lines.push(
      `已定工资等级为「${tier}」，报工就按这一档算钱。`,
      '涨工资时在人员列表里把他改成中级工／高级工即可，不用重新建人。',
    )
  else if (tier) lines.push(`工资等级「${tier}」没绑定成功，请在该员工那里再选一次。`)
  else lines.push('还没定工资等级 —— 不影响他干活，以后在人员列表里给他定级即可。')
  return lines.join('\n')
}

async function bindTier(user_id: number | undefined, tier_id: number) {
  if (!user_id) return false
  try {
    await salaryRateApi.createBinding({ user_id, tier_id, effective_date: factoryToday() }, { quiet: true })
    return true
  } catch (failure) {
    console.warn('[staff] tier not bound:', String(failure))
    return false
  }
}

/**
 * Form that adds an employee to the factory, and assigns the wage tier if one is chosen. Afterwards it shows
 * the sign-in details to pass on.
 */
export function useAddWorker() {
  const router = useRouter()
  const maySetUp = useMayOpen()(WIZARD)
  const form = useFormSheet({
    name: 'new worker',
    fields: () => ({ name: '', factory_role: 'worker', tier_id: null as number | null, tier: '' }),
    wrong: ({ name }) => ({ name: !name.trim() && '请填写姓名' }),
    body: ({ name, factory_role }): NewStaff => ({ name: name.trim(), factory_role }),
    async send(body, options): Promise<Added> {
      const { tier_id, tier } = form.fields
      const person = await staffApi.addStaff(body, options)
      const isBound = tier_id ? await bindTier(person.id || person.user_id, tier_id) : false
      return { name: body.name, person, tier: tier_id ? tier : '', isBound }
    },
    async saved(added) {
      const answer = await ask({
        title: '添加成功',
        message: welcomeText(added),
        ...(maySetUp ? { confirm: '去设置工资', cancel: '稍后' } : { confirm: '知道了', cancel: '' }),
      })
      if (maySetUp && answer === 'confirm') await router.push(WIZARD)
    },
    failed: '添加失败',
  })

  const { submit } = form
  /** Without a connection the new person has no id yet, so the boss has to assign the tier later. */
  form.submit = async () => {
    const { fields } = form
    const end = await submit()
    if (end === 'kept' && fields.tier_id)
      await ask({
        title: '工资等级还没定',
        message: `联网后「${fields.name.trim()}」会自动加入工厂。到时请在人员列表里给他选「${fields.tier}」。`,
        confirm: '知道了',
        cancel: '',
      })
    return end
  }
  return form
}
