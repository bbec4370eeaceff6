import type { TierEmployee } from '@/core/model/pay/wages'

export const idOfPerson = ({ user_id, id }: TierEmployee) => user_id ?? id
export const nameOfPerson = ({ name, real_name }: TierEmployee) => name ?? real_name ?? ''
