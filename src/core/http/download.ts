import { getApiBaseUrl } from './baseUrl'
import { currentToken } from './client'

/** Downloads a file that the service generates; undefined if it refuses. Throws without a connection. */
export async function download(address: string): Promise<Blob | undefined> {
  const token = currentToken()
  const answer = await fetch(getApiBaseUrl() + address, {
    headers: token ? { Authorization: `Bearer ${token}` } : {},
  })
  return answer.ok ? answer.blob() : undefined
}
