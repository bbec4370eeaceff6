/*
 * Answers health checks and stores fault reports from clients. Both endpoints are open, so a
 * report can come without an account and is then stored with a null user_id.
 */
import type { Api } from '../api'
import type { Fields } from '../database'
import { pick, text } from '../fields'

declare module '../database' {
  interface Kinds {
    client_error: Fields
  }
}

/** Whether the service can be reached, and what went wrong on people's devices. */
export function answerFaultReports(api: Api) {
  api.get('/health', () => ({ status: 'ok' }), { open: true })
  api.post(
    '/logs/report',
    ({ db, body, account }) => {
      const { error, extra } = body as { error?: Fields; extra?: Fields }
      // Keeps just the listed fields, whatever else the client sends. The list is defined further
      // down, which works because it is read when a request arrives, after the module has loaded.
      const diagnostic = Object.entries(pick((extra?.diagnostic ?? {}) as Fields, ...DIAGNOSTIC_FIELDS))
      db.insert('client_error', {
        user_id: account?.id ?? null,
        name: text(error?.name, 100),
        message: text(error?.message, 500),
        component: text(body.component, 100),
        level: text(extra?.level, 20) || 'error',
        url: text(extra?.url),
        user_agent: text(extra?.userAgent),
        request_id: text(extra?.requestId, 128),
        diagnostic: Object.fromEntries(diagnostic.map(([field, value]) => [field, text(value)])),
      })
    },
    { open: true },
  )
}

const DIAGNOSTIC_FIELDS = `target buildMode buildId sourceDigest page arkWebVersion deviceModel osFullName
  displayVersion requestId endpoint httpStatus bridgeVersion sdkApiVersion`.split(/\s+/)
