import { getApiBaseUrl } from './baseUrl'
import { currentToken } from './client'

/**
 * Returns the content of a file from the service; undefined for an error response. Throws without a
 * connection.
 */
export async function download(address: string): Promise<Blob | undefined> {
  const token = currentToken()
  const response = await fetch(getApiBaseUrl() + address, {
    headers: token ? { Authorization: `Bearer ${token}` } : {},
  })
  return response.ok ? response.blob() : undefined
}
