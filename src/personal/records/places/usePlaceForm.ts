import { independentApi } from '@/core/api/independent'
import { withChanges } from '@/core/edits'
import { centsToYuanText, yuanToCents } from '@/core/format/money'
import type { WorkPlace } from '@/core/model/independent'
import { useFormSheet } from '@/ui/forms/useFormSheet'

export interface PlaceEntry {
  kind: WorkPlace['kind']
  name: string
  dailyRate: string
  address: string
  contact: string
}

const entryOf = (place?: WorkPlace, usualKind: WorkPlace['kind'] = 'project'): PlaceEntry => ({
  kind: place?.kind ?? usualKind,
  name: place?.name ?? '',
  dailyRate: centsToYuanText(place?.default_daily_rate_cents),
  address: place?.address ?? '',
  contact: place?.contact ?? '',
})
const bodyOfPlace = ({ kind, name, dailyRate, address, contact }: PlaceEntry) => ({
  kind,
  name: name.trim(),
  address: address.trim(),
  contact: contact.trim(),
  default_daily_rate_cents: yuanToCents(dailyRate) as number | null,
})

/** Restores an archived place. Throws if the service accepts the request but leaves the place archived. */
export async function restorePlace(place: WorkPlace) {
  const edit = withChanges(bodyOfPlace(entryOf(place)), { status: 'active' as const }, place)
  const { status } = await independentApi.updateWorkPlace(place.id, edit, { quiet: true })
  if (status === 'ended') throw new Error('恢复失败')
}

interface PlaceFormOptions {
  saved?: (place: WorkPlace) => void
  /** Message after a new place was created. */
  done?: string
  /** Error message for a missing name. */
  unnamed?: string
  /** The default kind of a new place. */
  usualKind?: WorkPlace['kind']
}

/** Form for a new site or factory or, when opened with one, for editing it. */
export const usePlaceForm = ({
  saved,
  done,
  unnamed = '请输入名称',
  usualKind = 'project',
}: PlaceFormOptions = {}) =>
  useFormSheet({
    name: 'work place',
    fields: (place?: WorkPlace) => entryOf(place, usualKind),
    wrong: ({ name, dailyRate }) => ({
      name: !name.trim() && unnamed,
      dailyRate: yuanToCents(dailyRate) === 'invalid' && '默认天工资无效，请填 0~100000 之间的数字',
    }),
    body: bodyOfPlace,
    send: independentApi.createWorkPlace,
    change: (edit, options, { id }) => independentApi.updateWorkPlace(id, edit, options),
    saved: (place) => saved?.(place),
    done: (place) => (place ? '档案已更新' : (done ?? '档案已创建')),
    failed: (place) => (place ? '更新失败，请检查后重试' : '创建失败，请检查后重试'),
  })
