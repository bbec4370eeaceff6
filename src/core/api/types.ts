import type { ListReply } from '../http/readList'

export type Id = number | string

/** Some endpoints answer the rows alone; `readList` reads both. */
export type Rows<T> = T[] | ListReply<T>
