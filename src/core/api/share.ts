import { httpClient as http } from '../http/client'

interface ShareToken {
  token?: string
  data?: { token?: string }
}

/** Links by which users invite others, and visits through them. */
export const shareApi = {
  /** The application suggests sharing only if both are true. */
  getShareStatus: () => http.get<{ enabled: boolean; promptEligible: boolean }>('/share/status'),
  async createShareIntent(scene: string): Promise<{ token: string }> {
    const response = await http.post<ShareToken>('/share/intent', { scene })
    const token = response?.token || response?.data?.token
    if (!token) throw new Error('分享凭证生成失败')
    return { ...response, token }
  },
  recordShareVisit: (token: string) => http.post('/share/visit', { token }),
}
