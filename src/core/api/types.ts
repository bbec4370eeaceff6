import type { ListReply } from '../http/readList'

export type Id = number | string

/** Some endpoints answer the rows alone; `readList` reads both. */
export type Rows<T> = T[] | ListReply<T>

/** Which page of a long list; without it the service gives the first. */
export interface PageAsked {
  page?: number
  pageSize?: number
}

/** What the service doesn't do yet: nobody knows what it will want to be told. */
export type UnspecifiedBody = object
