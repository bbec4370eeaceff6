import { reactive, ref } from 'vue'
import { reportApi } from '@/core/api/factory/reports'
import { errorText } from '@/core/http/errors'

type Operations = typeof reportApi
type Operation = keyof Operations
type Answers = {
  [Name in Operation]: (
    ...asked: Parameters<Operations[Name]>
  ) => Promise<Awaited<ReturnType<Operations[Name]>> | null | undefined>
}

/** "fetchSalesDaily" runs as "salesDaily". */
const keyOf = (name: string) =>
  name.replace(/^(fetch|post)(.)/, (_, __, first: string) => first.toLowerCase())

/** The reports as they are asked for by a page that decides itself what a missing one means: none of these ever rejects. */
export function useReportApi() {
  const loading = reactive<Record<string, boolean>>({})
  /** Why the last one failed. */
  const error = ref<string>()

  const operation = (name: Operation) => async (params?: object) => {
    const key = keyOf(name)
    const ask = reportApi[name] as (params?: object) => Promise<unknown>
    loading[key] = true
    error.value = undefined
    try {
      return await ask(params)
    } catch (failure) {
      error.value = errorText(failure)
      return undefined
    } finally {
      loading[key] = false
    }
  }
  const names = Object.keys(reportApi) as Operation[]
  const operations = Object.fromEntries(names.map((name) => [name, operation(name)])) as Answers
  return { loading, error, ...operations }
}
export type ReportApi = ReturnType<typeof useReportApi>

type Envelope = { data: object }
const isEnvelope = (value: unknown): value is Envelope => {
  const fields = Object(value) as Record<string, unknown>
  const isWrapped = Object.hasOwn(fields, 'code') || Object.hasOwn(fields, 'success')
  return !Array.isArray(value) && isWrapped && typeof fields.data === 'object' && fields.data !== null
}

/** A report without the envelopes that some services put around it, at most two of them. */
export function unwrapReportData<T>(answer: T): NonNullable<T> {
  if (answer == null) return {} as NonNullable<T>
  if (!isEnvelope(answer)) return answer
  const { data } = answer
  return (isEnvelope(data) ? data.data : data) as NonNullable<T>
}

/** The report, or a failure in the words of the page that needs it. */
export function requireReportResponse<T>(answer: T, message: string): NonNullable<T> {
  if (answer == null) throw new Error(message)
  return unwrapReportData(answer)
}
