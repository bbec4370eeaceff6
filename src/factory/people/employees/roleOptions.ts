/*
 * Turns position packs into picker options, taking only the first role of each pack. A pack's own
 * name wins over the usual title, while the usual subtitle wins over the pack's description.
 */
import { DUTIES } from '@/core/model/people/duties'
import { type Position, POSITIONS } from '@/core/model/people/positions'
import type { RolePack } from '@/core/model/people/staff'
import type { Option } from '@/ui/fields/PickerField.vue'

const CODES = Object.keys(POSITIONS) as Position[]
const placeOf = ({ value }: Option<string>) => (CODES as string[]).indexOf(value)

const USUAL = CODES.filter((code) => code !== 'boss').map((value): Option<string> => {
  return { value, title: POSITIONS[value], subtitle: DUTIES[value] }
})

/**
 * Positions to choose from, without the boss: those of the factory's position packs, or the usual ones if it
 * has none.
 */
export function roleOptionsOf(packs: RolePack[]): Option<string>[] {
  const options = packs.flatMap(
    ({ pack, name, desc = '', factory_roles: [value] = [] }): Option<string>[] => {
      if (pack === 'boss' || !value) return []
      const known = USUAL.find((option) => option.value === value)
      return [{ value, title: name || known?.title || value, subtitle: known?.subtitle ?? desc }]
    },
  )
  // Positions missing from `POSITIONS` have place -1, which would sort them first; `CODES.length`
  // puts them after all known ones.
  const orderOf = (option: Option<string>) => (placeOf(option) < 0 ? CODES.length : placeOf(option))
  return options.length ? options.sort((a, b) => orderOf(a) - orderOf(b)) : USUAL
}
