import { reactive, ref, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { editOf } from '@/core/edits'
import { readDecimal, readTyped } from '@/core/format/typedNumber'
import { conflictFromError } from '@/core/http/errors'
import { type AgreedPay, type Wage, WAGE_FIELDS, TIME_WAGES, wageText } from '@/core/model/pay/agreedWage'
import type { StaffMember } from '@/core/model/people/staff'
import type { TierEmployee } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import { dropRefused, showFailure } from '@/ui/forms/keptWrite'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useRows } from '@/ui/lists/useLatest'
import { toast } from '@/ui/overlays/toast'
import { useFormerWages } from '../former/useFormerPay'
import { type TypedWages, typedWages, wagesIn, wrongInWages } from '../wages/wageForm'
import { idOfPerson, nameOfPerson } from './tierEmployee'

/** Whether the wage stands; otherwise the one before comes back. */
export type SaveWage = (person: TierEmployee, field: Wage, typed: string) => Promise<boolean>

const isUnpaid = (fields: TypedWages) => WAGE_FIELDS.every((field) => readTyped(fields[field]) === 0)

/** Who is paid by the month, the day or the hour, whatever he makes. */
export function useFixedWages() {
  const factory = useFactoryStore()
  const people = useRows(() => factory.factoryId ?? undefined, factoryApi.getFixedSalaryEmployees, [
    'salary',
    'staff',
  ])
  const isShown = ref(false)

  /** Somebody who was paid by the piece until now. */
  const newWage = useFormSheet({
    name: 'first wage for time',
    fields: () => ({ user_id: null as number | null, person: null as StaffMember | null, ...typedWages() }),
    wrong: (fields) => ({
      user_id: !fields.user_id && '请选择员工',
      ...wrongInWages(fields),
      ...(isUnpaid(fields) && { monthly_salary: '请填写月薪、日薪或时薪' }),
    }),
    body: ({ user_id, ...fields }) => ({ user_id: user_id!, ...wagesIn(fields) }),
    send: ({ user_id, ...wages }, options) =>
      factoryApi.updateFixedSalaryEmployee(factory.factoryId!, user_id, wages, options),
    done: '已保存',
    failed: '保存失败',
  })
  const choose = (person: StaffMember | null) =>
    Object.assign(newWage.fields, { person }, typedWages(person ?? undefined))

  /** What was saved here since the list was read: whoever corrects himself at once overtakes nobody. */
  const saved = new Map<number, AgreedPay>()
  watch(
    () => people.data,
    () => saved.clear(),
  )

  /** Sends the one wage that was typed; it takes the place of the one before. */
  const save: SaveWage = async (person, field, typed) => {
    const wage = typed.trim() && readDecimal(typed)
    if (wage === undefined) {
      toast.info('请输入有效的金额')
      return false
    }
    const id = idOfPerson(person)
    const summary = `${nameOfPerson(person)} ${TIME_WAGES[field].name} ${typed.trim() || '无'}`
    try {
      const before = saved.get(id) ?? person
      const now = wagesIn({ ...typedWages(), [field]: typed })
      const edit = editOf(wagesIn(typedWages(before)), now, before)
      if (!edit) return true
      saved.set(id, { ...now, ...Object.fromEntries(WAGE_FIELDS.map((each) => [each, now[each] || null])) })
      await factoryApi.updateFixedSalaryEmployee(factory.factoryId!, id, edit, { quiet: true, summary })
      return true
    } catch (failure) {
      saved.delete(id)
      const now = conflictFromError(failure)?.server
      if (!now) return showFailure(failure, '保存失败')
      toast.fail(`没有保存：${nameOfPerson(person)}的工资刚被别人改成${wageText(now)}，请核对后再填`)
      await dropRefused(failure)
      await people.reload()
      return false
    }
  }

  return reactive({
    people,
    isShown,
    former: useFormerWages(() => (isShown.value ? {} : undefined)),
    newWage,
    choose,
    save,
  })
}
