import { computed, reactive, ref, shallowRef } from 'vue'
import { independentApi } from '@/core/api/independent'
import { dayAfter, factoryToday } from '@/core/format/dates'
import { readList } from '@/core/http/readList'
import type { WorkPlace } from '@/core/model/independent'
import { useOnDemand } from '@/ui/lists/useLatest'
import { usePlaceForm } from './places/usePlaceForm'
import { rememberPlaceId, restoreLastPlace } from './recordMemory'

export const kindText = (kind?: string | null) => (kind === 'factory' ? '工厂' : '工地')

/** A place that has ended still takes what was forgotten, for some days. */
const DAYS_AFTER_ARCHIVING = 7
export const takesEntries = ({ status, archived_at }: WorkPlace) =>
  status !== 'ended' ||
  Boolean(archived_at && factoryToday() <= dayAfter(archived_at.slice(0, 10), DAYS_AFTER_ARCHIVING))

/** Under which site or factory an entry is filed; a one-day job may carry a free text in its place. */
export function useWorkPlaceChoice(usualKind?: WorkPlace['kind']) {
  const places = useOnDemand(async () =>
    readList<WorkPlace>(await independentApi.getWorkPlaces()).filter(takesEntries),
  )
  const chosen = shallowRef<WorkPlace>()
  const temporaryText = ref('')
  const showsTemporary = ref(false)
  /** The place was chosen by memory, not by hand. */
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
     * Once there are places, they stay for as long as the screen does, and only the first opening restores one. A list
     * that comes late must not change an entry on its way: sent again, it would be another one.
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

    /** A chosen place wins over a text typed before. */
    buildPlacePayload(): { place_id?: number; temporary_location?: string } {
      if (chosen.value) return { place_id: chosen.value.id }
      const text = temporaryText.value.trim()
      return text ? { temporary_location: text } : {}
    },
  })
}
export type WorkPlaceChoice = ReturnType<typeof useWorkPlaceChoice>
