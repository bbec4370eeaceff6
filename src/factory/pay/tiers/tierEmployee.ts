import type { TierEmployee } from '@/core/model/pay/wages'

/** The user's id, which is in `user_id` or, if that is missing, in `id`. */
export const idOfPerson = ({ user_id, id }: TierEmployee) => user_id ?? id
/** The `name`, or else the `real_name`; empty without either. */
export const nameOfPerson = ({ name, real_name }: TierEmployee) => name ?? real_name ?? ''
