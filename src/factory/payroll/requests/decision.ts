export interface Decision {
  status: 'approved' | 'rejected'
  reason?: string
}

/** Whose request it is, also where the name is missing. */
export const nameOf = ({ user_name, user_id }: { user_name?: string | null; user_id: number }) =>
  user_name?.trim() || `员工#${user_id}`
