import { computed, reactive, ref, shallowRef } from 'vue'
import { independentApi } from '@/core/api/independent'
import { dayAfter, factoryToday } from '@/core/format/dates'
import { readList } from '@/core/http/readList'
import type { WorkPlace } from '@/core/model/independent'
import { useOnDemand } from '@/ui/lists/useLatest'
import { usePlaceForm } from './places/usePlaceForm'
import { rememberPlaceId, restoreLastPlace } from './recordMemory'

export const kindText = (kind?: string | null) => (kind === 'factory' ? '工厂' : '工地')

/** Forgotten records can still be added for this many days after a place is archived. */
const DAYS_AFTER_ARCHIVING = 7
/** Whether records can be added to the place: unless archived, and for some days after that. */
export const acceptsRecords = ({ status, archived_at }: WorkPlace) =>
  status !== 'ended' ||
  Boolean(archived_at && factoryToday() <= dayAfter(archived_at.slice(0, 10), DAYS_AFTER_ARCHIVING))

/**
 * The place of a record: a saved site or factory, or free text for a one-day job. `load` loads the places and
 * selects the last used one.
 */
export function useWorkPlaceChoice(usualKind?: WorkPlace['kind']) {
  const places = useOnDemand(async () =>
    readList<WorkPlace>(await independentApi.getWorkPlaces()).filter(acceptsRecords),
  )
  const chosen = shallowRef<WorkPlace>()
  const temporaryText = ref('')
  const showsTemporary = ref(false)
  /** Whether the last used place was filled in automatically. */
  const isRestored = ref(false)
  const showsPicker = ref(false)
  const newPlace = usePlaceForm({
    usualKind,
    unnamed: '请填写名称',
    done: '档案已创建，下次会自动带出',
    saved(place) {
      places.data = [place, ...(places.data ?? [])]
      choose(place)
      rememberPlaceId(place.id)
    },
  })

  const placeDisplay = computed(() => {
    if (chosen.value) return `${kindText(chosen.value.kind)} · ${chosen.value.name}`
    return temporaryText.value ? `临时 · ${temporaryText.value}` : ''
  })

  function choose(place?: WorkPlace) {
    chosen.value = place
    isRestored.value = false
    showsTemporary.value = false
  }

  return reactive({
    places,
    chosen,
    temporaryText,
    showsTemporary,
    isRestored,
    showsPicker,
    newPlace,
    placeDisplay,

    clear() {
      choose()
      temporaryText.value = ''
    },

    /**
     * Loads the places once, and selects the last used one. A late response must not change an entry that is
     * being submitted, or a retry would be a different entry.
     */
    async load(mayRestore: () => boolean) {
      if (places.data?.length) return
      await places.reload()
      if (chosen.value || temporaryText.value || !mayRestore()) return
      chosen.value = restoreLastPlace(places.data) ?? undefined
      isRestored.value = Boolean(chosen.value)
    },

    openPlacePicker() {
      showsTemporary.value = false
      isRestored.value = false
      showsPicker.value = true
    },

    selectPlace(id: number) {
      choose(places.data?.find((place) => place.id === id))
      showsPicker.value = false
    },

    chooseTempPlace() {
      choose()
      temporaryText.value = ''
      rememberPlaceId(null)
      showsPicker.value = false
      showsTemporary.value = true
    },

    openPlaceCreate() {
      showsPicker.value = false
      newPlace.open()
    },

    /** A chosen place has priority over typed text. */
    buildPlacePayload(): { place_id?: number; temporary_location?: string } {
      if (chosen.value) return { place_id: chosen.value.id }
      const text = temporaryText.value.trim()
      return text ? { temporary_location: text } : {}
    },
  })
}
export type WorkPlaceChoice = ReturnType<typeof useWorkPlaceChoice>
