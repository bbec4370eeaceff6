import { computed, reactive, ref, shallowReactive, watch } from 'vue'
import { factoryApi } from '@/core/api/factory'
import { isSame, withChanges } from '@/core/edits'
import { readDecimal, readTyped } from '@/core/format/typedNumber'
import { conflictFromError } from '@/core/http/errors'
import {
  type AgreedPay,
  NO_TIME_WAGES,
  type WageField,
  WAGE_FIELDS,
  TIME_WAGES,
  wageText,
} from '@/core/model/pay/agreedWage'
import type { StaffMember } from '@/core/model/people/staff'
import type { TierEmployee } from '@/core/model/pay/wages'
import { useFactoryStore } from '@/core/stores/factory'
import { dropRefused, showFailure } from '@/ui/forms/keptWrite'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import { useRows } from '@/ui/lists/useLatest'
import { useWaitingEdits } from '@/ui/lists/useWaitingWrites'
import { toast } from '@/ui/overlays/toast'
import { useFormerWages } from '../former/useFormerPay'
import { type TypedWages, typedWages, wagesFromFields, wrongInWages } from '../wages/wageForm'
import { idOfPerson, nameOfPerson } from './tierEmployee'

/** Saves the typed wage. If it is invalid or refused, returns false, and the field shows the previous one. */
export type SaveWage = (person: TierEmployee, field: WageField, typed: string) => Promise<boolean>

const isUnpaid = (fields: TypedWages) => WAGE_FIELDS.every((field) => readTyped(fields[field]) === 0)

/**
 * Employees with a monthly, daily or hourly wage. Changes these wages, and the pay of employees who were paid
 * by the piece until now.
 */
export function useFixedWages() {
  const factory = useFactoryStore()
  const people = useRows(() => factory.factoryId ?? undefined, factoryApi.getFixedSalaryEmployees, [
    'salary',
    'staff',
  ])
  const isShown = ref(false)

  /** Form that gives a monthly, daily or hourly wage to an employee paid by the piece. */
  const newWage = useFormSheet({
    fields: () => ({ user_id: null as number | null, person: null as StaffMember | null, ...typedWages() }),
    wrong: (fields) => ({
      user_id: !fields.user_id && '请选择员工',
      ...wrongInWages(fields),
      ...(isUnpaid(fields) && { monthly_salary: '请填写月薪、日薪或时薪' }),
    }),
    body: ({ user_id, ...fields }) => ({ user_id: user_id!, ...wagesFromFields(fields) }),
    send: ({ user_id, ...wages }, options) =>
      factoryApi.updateFixedSalaryEmployee(factory.factoryId!, user_id, wages, options),
    done: '已保存',
    failed: '保存失败',
  })
  const choose = (person: StaffMember | null) =>
    Object.assign(newWage.fields, { person }, typedWages(person ?? undefined))

  /**
   * Wages saved here since the list was loaded, so that correcting one at once isn't taken for a conflict.
   */
  const saved = shallowReactive(new Map<number, AgreedPay>())
  const edited = useWaitingEdits(/^(salary-tiers\.fixed-salary|staff)\.update$/)
  /** The employees with the wages entered last, which the service may not have yet. */
  const current = computed(() =>
    (people.data ?? []).map((person): TierEmployee => {
      const id = idOfPerson(person)
      return { ...edited({ ...person, id }), ...saved.get(id) }
    }),
  )
  /** The latest edit of each employee that has no response yet. A list loaded meanwhile may lack it. */
  const pending = new Map<number, object>()
  watch(
    () => people.data,
    () => [...saved.keys()].forEach((id) => pending.has(id) || saved.delete(id)),
  )

  /** Saves the typed wage, which replaces the previous one. */
  const save: SaveWage = async (person, field, typed) => {
    const wage = typed.trim() && readDecimal(typed)
    if (wage === undefined) {
      toast.info('请输入有效的金额')
      return false
    }
    const id = idOfPerson(person)
    const summary = `${nameOfPerson(person)} ${TIME_WAGES[field].name} ${typed.trim() || '无'}`
    const now = wagesFromFields({ ...typedWages(), [field]: typed })
    if (isSame(wagesFromFields(typedWages(person)), now)) return true
    const stored = people.data?.find((each) => idOfPerson(each) === id)
    const before = { ...NO_TIME_WAGES, ...person, ...stored, ...saved.get(id) }
    // Changes all fields, to replace any wage that still waits to be sent.
    const edit = withChanges(wagesFromFields(typedWages(before)), now, before)
    pending.set(id, edit)
    saved.set(id, { ...now, ...Object.fromEntries(WAGE_FIELDS.map((each) => [each, now[each] || null])) })
    try {
      await factoryApi.updateFixedSalaryEmployee(factory.factoryId!, id, edit, { quiet: true, summary })
      return true
    } catch (failure) {
      const now = conflictFromError(failure)?.server
      if (!now && showFailure(failure, '保存失败')) return true
      saved.delete(id)
      if (!now) return false
      await dropRefused(failure)
      // Before the message, because the new wage replaces anything typed until then.
      await people.reload()
      toast.fail(`没有保存：${nameOfPerson(person)}的工资刚被别人改成${wageText(now)}，请核对后再填`)
      return false
    } finally {
      if (pending.get(id) === edit) pending.delete(id)
    }
  }

  return reactive({
    people,
    current,
    isShown,
    former: useFormerWages(() => (isShown.value ? {} : undefined)),
    newWage,
    choose,
    save,
  })
}
