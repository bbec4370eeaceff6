import { reactive, ref } from 'vue'
import { reportApi } from '@/core/api/factory/reports'
import { errorText } from '@/core/http/errors'

type Operations = typeof reportApi
type Operation = keyof Operations
type ReportRequests = {
  [Name in Operation]: (
    ...args: Parameters<Operations[Name]>
  ) => Promise<Awaited<ReturnType<Operations[Name]>> | null | undefined>
}

/** Key in `loading`: "salesDaily" for "fetchSalesDaily". */
const keyOf = (name: string) =>
  name.replace(/^(fetch|post)(.)/, (_, __, first: string) => first.toLowerCase())

/** Report requests that never reject: if one fails, it returns undefined and sets `error`. */
export function useReportApi() {
  const loading = reactive<Record<string, boolean>>({})
  /** Error message of the latest request. */
  const error = ref<string>()

  const operation = (name: Operation) => async (params?: object) => {
    const key = keyOf(name)
    const sendRequest = reportApi[name] as (params?: object) => Promise<unknown>
    loading[key] = true
    error.value = undefined
    try {
      return await sendRequest(params)
    } catch (failure) {
      error.value = errorText(failure)
      return undefined
    } finally {
      loading[key] = false
    }
  }
  const names = Object.keys(reportApi) as Operation[]
  const operations = Object.fromEntries(names.map((name) => [name, operation(name)])) as ReportRequests
  return { loading, error, ...operations }
}
export type ReportApi = ReturnType<typeof useReportApi>

type Envelope = { data: object }
const isEnvelope = (value: unknown): value is Envelope => {
  const fields = Object(value) as Record<string, unknown>
  const isWrapped = Object.hasOwn(fields, 'code') || Object.hasOwn(fields, 'success')
  return !Array.isArray(value) && isWrapped && typeof fields.data === 'object' && fields.data !== null
}

/**
 * Removes the envelopes that some services put around a report (`{ code, data }`), at most two. Returns an
 * empty object without a response.
 */
export function unwrapReportData<T>(response: T): NonNullable<T> {
  if (response == null) return {} as NonNullable<T>
  if (!isEnvelope(response)) return response
  const { data } = response
  return (isEnvelope(data) ? data.data : data) as NonNullable<T>
}

/** Returns the report without envelopes; throws an error with the given message if there is none. */
export function requireReportResponse<T>(response: T, message: string): NonNullable<T> {
  if (response == null) throw new Error(message)
  return unwrapReportData(response)
}
