import { reactive } from 'vue'
import { formatQuantity } from '@/core/format/quantity'
import { timeKey } from '@/platform/device/keys'
import { useFormSheet } from '@/ui/forms/useFormSheet'
import {
  emptyHandOut,
  HAND_OUTS,
  handOutBody,
  type HandOutKind,
  toolEntry,
  wrongInHandOut,
} from './toolForms'

/**
 * Form for lending tools or handing them out for good. All fields keep their values after saving, because the
 * next entry is often similar.
 */
export function useHandOut(kind: HandOutKind) {
  const { done, failed, keyPrefix, names, send, verb } = HAND_OUTS[kind]
  const typed = reactive(emptyHandOut())
  return useFormSheet({
    name: `tool ${kind}`,
    fields: () => typed,
    wrong: (fields) => wrongInHandOut(fields, kind),
    body: (fields) => handOutBody(fields, kind),
    send: (body, options) =>
      send(toolEntry(body, options, names.time), {
        ...options,
        summary: `${body[names.taker]} ${verb} ${formatQuantity(body.quantity)}`,
      }),
    makeKey: () => timeKey(keyPrefix),
    done,
    failed,
  })
}
