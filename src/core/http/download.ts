import { getApiBaseUrl } from './baseUrl'
import { currentToken } from './client'

/** A file that the service makes. Whoever saves it knows what kind it should be. */
export async function download(address: string): Promise<Blob | undefined> {
  const token = currentToken()
  const answer = await fetch(getApiBaseUrl() + address, {
    headers: token ? { Authorization: `Bearer ${token}` } : {},
  })
  return answer.ok ? answer.blob() : undefined
}
