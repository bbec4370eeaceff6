/*
 * Keeps a shift handover as the text that was typed, and converts it to the request's fields on
 * submission. The same `entry` feeds the form, the checks and the body, while `empty` supplies
 * both the initial and the cleared values.
 */
import { reactive } from 'vue'
import type { NewHandover } from '@/core/model/work/production'
import { factoryApi } from '@/core/api/factory'
import { todayIsoDate } from '@/core/format/dates'
import { readDecimal, readWhole } from '@/core/format/typedNumber'
import { useSubmit } from '@/ui/forms/useSubmit'
import { useWriteKey } from '@/ui/forms/useWriteKey'
import { toast } from '@/ui/overlays/toast'

/**
 * The name is also the value, so the request contains the Chinese text as the shift.
 */
export const SHIFTS = ['白班', '夜班', '加班'].map((name) => ({ value: name, label: name }))

/**
 * The date is left out, so clearing the entry with these values keeps the chosen day. Each call
 * makes a new object, so forms don't share one.
 */
const empty = () => ({ shift: '', lastOutput: '', currentOutput: '', machine: '', notes: '' })
/**
 * An output may stay blank, but "12.5" or text that isn't a number gets the message.
 */
const wrongInOutput = (text: string) =>
  text.trim() && !Number.isInteger(readDecimal(text)) && '产量请填写整数'

/** Form for a handover. Once it is saved or queued, all fields but the date are cleared. */
export function useHandover() {
  const entry = reactive({ date: todayIsoDate(), ...empty() })
  const { busy, faults, submit } = useSubmit<typeof entry>()
  const key = useWriteKey()

  return {
    entry,
    busy,
    faults,
    submit: () =>
      submit({
        wrong: () => ({
          shift: !entry.shift && '请选择班次',
          date: !entry.date && '请选择日期',
          lastOutput: wrongInOutput(entry.lastOutput),
          currentOutput: wrongInOutput(entry.currentOutput),
        }),
        // Machine status and notes that consist only of spaces become undefined instead of an
        // empty text.
        body: (): NewHandover => ({
          shift: entry.shift,
          handover_date: entry.date,
          last_shift_output: readWhole(entry.lastOutput),
          current_shift_output: readWhole(entry.currentOutput),
          machine_status: entry.machine.trim() || undefined,
          notes: entry.notes.trim() || undefined,
        }),
        key,
        // The summary reads the shift from the body, which keeps its value when the entry is
        // cleared.
        send: (body, options) =>
          factoryApi.addShiftHandover(body, { ...options, summary: `${body.shift}交接` }),
        clears: [entry, empty()],
        saved: () => toast.success('交接记录已提交'),
        failed: '提交失败',
      }),
  }
}
