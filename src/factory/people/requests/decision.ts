/** Name of the person who made the request, or "员工#" with the user's id if the name is missing. */
export const nameOf = ({ user_name, user_id }: { user_name?: string | null; user_id: number }) =>
  user_name?.trim() || `员工#${user_id}`

/** A tab's label with its count, once the count is loaded. */
export const counted = (label: string, count?: number) => (count === undefined ? label : `${label} ${count}`)
