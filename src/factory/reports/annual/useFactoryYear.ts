import { computed, watch } from 'vue'
import { factoryYearApi } from '@/core/api/factory/reports'
import { errorText } from '@/core/http/errors'
import { useFailureShownInPlace } from '@/ui/lists/oldCopies'
import { useOnDemand } from '@/ui/lists/useLatest'
import { useYearReport } from '@/ui/reports/useYearReport'
import { ANNUAL_DOMAINS, buildDomainView } from './annualDomains'

/** The data of a section, or why it is missing. */
function readSection(domains: Record<string, unknown> | undefined, key: string) {
  const data = domains?.[key]
  const { error } = Object(data) as { error?: unknown }
  return data == null || error ? { error: String(error || '未返回该分区数据，请重试') } : { data }
}

/**
 * Loads the annual report of a factory for the chosen `year`: its sections, each with its own retry, and the
 * keys of the missing ones.
 */
export function useFactoryYear() {
  const { year, report } = useYearReport(factoryYearApi.getAnnualReport)
  const retries = ANNUAL_DOMAINS.map(({ key }) =>
    useOnDemand(async () =>
      readSection((await factoryYearApi.getAnnualReport(year.value, key)).domains, key),
    ),
  )
  watch(year, () => retries.forEach(({ forget }) => forget()))
  useFailureShownInPlace(() => [report.error, ...retries.map(({ error }) => error)])

  function loadedSection(key: string): { data?: unknown; error?: string } {
    if (report.data) return readSection(report.data.domains, key)
    return report.error ? { error: errorText(report.error, '年度报表加载失败，请重试') } : {}
  }
  const parts = computed(() =>
    ANNUAL_DOMAINS.map((domain, place) => {
      const retryResult = retries[place]!
      const { data, error } = retryResult.error
        ? { error: errorText(retryResult.error, '该分区加载失败，请重试') }
        : (retryResult.data ?? loadedSection(domain.key))
      return {
        ...domain,
        error,
        view: buildDomainView(domain, data),
        isRetrying: retryResult.loading,
        retry: () => void (retryResult.loading || retryResult.reload()),
      }
    }),
  )

  /**
   * Keys of the missing sections: first those that the service names, unless it sent their data after all,
   * then the others that failed.
   */
  const missing = computed(() => {
    const named = (report.data?.meta?.degraded ?? []).filter(Boolean)
    const failed: string[] = parts.value.filter(({ error }) => error).map(({ key }) => key)
    const hasData = (key: string) =>
      ANNUAL_DOMAINS.some((domain) => domain.key === key) && !failed.includes(key)
    return [...new Set([...named.filter((key) => !hasData(key)), ...failed])]
  })
  return { year, report, parts, missing }
}
