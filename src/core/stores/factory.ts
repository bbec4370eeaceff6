import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { httpClient } from '../http/client'
import type { FactoryConfig } from '../records/factory'

/** What the screens of a factory share about it. Nothing here outlives the page. */
export const useFactoryStore = defineStore('factory', () => {
  const config = shallowRef<FactoryConfig>({})

  async function loadConfig() {
    const answer = await httpClient.get<{ data?: FactoryConfig } | null>('/factory/config')
    config.value = answer?.data ?? (answer as FactoryConfig | null) ?? {}
  }

  const isEnabled = (key: string) => ['1', 1, true].includes(config.value[key] ?? '')

  return { config, loadConfig, isEnabled }
})
