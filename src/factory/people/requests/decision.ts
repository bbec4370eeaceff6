/** Whose request it is, also where the name is missing. */
export const nameOf = ({ user_name, user_id }: { user_name?: string | null; user_id: number }) =>
  user_name?.trim() || `员工#${user_id}`

/** A tab with how much is in it, once that is known. */
export const counted = (label: string, count?: number) => (count === undefined ? label : `${label} ${count}`)
