/** A manager's decision on a request, such as for leave or an advance. */
export interface Decision {
  status: 'approved' | 'rejected'
  reason?: string
}
