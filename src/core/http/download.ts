import { getApiBaseUrl } from './baseUrl'
import { currentToken, receive } from './client'

/** The service creates a file during the request, so the first data may arrive late. */
const TIMEOUT_MS = 30_000

/**
 * Returns the content of a file from the service; undefined for an error response. Throws without a
 * connection, or after 30 seconds without data.
 */
export async function download(address: string): Promise<Blob | undefined> {
  const token = currentToken()
  const headers: HeadersInit = token ? { Authorization: `Bearer ${token}` } : {}
  return receive(
    (signal) => fetch(getApiBaseUrl() + address, { headers, signal }),
    async (response) => (response.ok ? response.blob() : undefined),
    TIMEOUT_MS,
  )
}
