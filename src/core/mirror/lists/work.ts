/*
 * Answers a question for output records from rows on this device, or gives undefined where they
 * don't suffice, with `load` passed along as the other source. A query with an unknown filter ends
 * before any table is read. Otherwise the rows are filtered, sorted and cut to one page, and only
 * that page is joined with product and staff names.
 */
import type { Rows } from '../../api/types'
import type { StaffMember } from '../../model/people/staff'
import type { FactoryProduct } from '../../model/products/products'
import type { ProductionRecord, RecordQuery } from '../../model/work/production'
import {
  type ServiceRead,
  byId,
  firstNotBlank,
  localPage,
  idOf,
  isNotBlank,
  hasOnlyKnownFilters,
  isSame,
  latestFirst,
  localFirst,
  pageOf,
  readLocalFirst,
  readLocalTable,
  staffId,
} from './local'

/**
 * Output records, newest first: see `localFirst`. Filters other than person and day are left to the service.
 */
export const records = (query: RecordQuery, load: ServiceRead<Rows<ProductionRecord>>) =>
  localFirst(
    '[factory] local records read',
    async () => {
      const { summary, user_id, work_date } = query
      // Other filters, such as a month or a product, are left to the service.
      if (!hasOnlyKnownFilters({ ...query, summary: summary || undefined }, 'user_id', 'work_date')) return
      const from = work_date?.slice(0, 10)
      const rows = await readLocalFirst<ProductionRecord>('factory_records', undefined, { from })
      const wanted = (rows ?? []).filter(
        (row) =>
          (!isNotBlank(user_id) || isSame(row.user_id, user_id)) &&
          (!work_date || row.work_date?.slice(0, 10) === work_date.slice(0, 10)),
      )
      // No match doesn't prove that there are no such records, so an empty result is given up
      // instead of being returned as a list.
      if (!wanted.length) return
      latestFirst(wanted, (row) => row.created_at ?? row.work_date)
      const [goods, people] = await Promise.all([
        readLocalTable<FactoryProduct>('factory_products'),
        readLocalTable<StaffMember>('factory_users'),
      ])
      const [product, person] = [byId(goods, idOf), byId(people, staffId)]
      const list = pageOf(wanted, query).map((row) => {
        const productRow = product.get(String(row.product_id))
        return {
          ...row,
          product_name: firstNotBlank(row.product_name, productRow?.name, productRow?.product_name),
          user_name: firstNotBlank(row.user_name, person.get(String(row.user_id))?.name),
        }
      })
      // One row without a product name gives up the whole page. Only the page is checked, while
      // the total counts all matches: 45 matches with 20 on the page give 45.
      if (list.every((row) => row.product_name)) return localPage(list, wanted.length)
    },
    load,
  )
