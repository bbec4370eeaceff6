import type { ListReply } from '../http/readList'

export type Id = number | string

/** A list response: the rows alone, or a page with the total. `readList` reads both. */
export type Rows<T> = T[] | ListReply<T>

/** The page of a long list to load; by default the first. */
export interface PageQuery {
  page?: number
  pageSize?: number
}

/** Body or query of an endpoint that the service doesn't offer yet, so that its fields aren't known. */
export type UnspecifiedBody = object
