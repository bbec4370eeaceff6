/** The answer to what somebody has asked for, such as days off or an advance. */
export interface Decision {
  status: 'approved' | 'rejected'
  reason?: string
}
