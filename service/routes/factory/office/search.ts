/*
 * Finds rows of five kinds by one word and returns them as one list of links, grouped by kind. For
 * each kind, hits checks the user's right, loads the rows, filters them by name and a few further
 * fields, and turns at most 10 into results. The whole answer thus has at most 50 entries.
 */
import type { SearchResult } from '../../../../src/core/model/office/factory'
import type { Api, ApiRequest } from '../../../api'
import { anyKind, type Fields, type Kind } from '../../../database'
import { mentions, plainText } from '../../../fields'
import { membersOf } from '../base/members'
import { rosterView } from '../base/roster'
import { isBoss, ownRows } from '../base/shared'

/** Searches staff, products, materials, suppliers and BOM templates, if the user may open their pages. */
function search(request: ApiRequest) {
  const { q = '' } = request.query
  const word = q.trim()
  // Without a word there is nothing to look for, so no rows are loaded.
  if (!word) return { results: [] }
  // The rows come as a function, so they are loaded only if the user has the right. The further
  // fields serve twice: they are searched along with the name, and they make up the subtitle.
  const hits = (may: boolean, type: string, page: string, rows: () => Fields[], ...more: string[]) =>
    may
      ? rows()
          .filter((row) => row.status !== 'inactive')
          .filter((row) => mentions(word, row.name, ...more.map((field) => row[field])))
          .slice(0, 10)
          .map((row): SearchResult => {
            // Empty fields are dropped, so that no separator stands alone in the subtitle.
            const subtitle = more.map((field) => row[field]).filter(Boolean)
            const title = plainText(row.name)
            // The name is encoded because it may contain characters such as & or #, which would
            // cut the query short. Pages without the placeholder stay as they are and open
            // unfiltered.
            const url = page.replace('{name}', encodeURIComponent(title))
            return { type, id: Number(row.id), title, subtitle: subtitle.join(' · '), url }
          })
      : []
  // Returns a function instead of the rows, as hits expects.
  const all = (kind: Kind) => () => ownRows(request, anyKind(kind))
  const people = () => membersOf(request).map(rosterView(request))
  const staff = request.may('staff.add', 'staff.edit', 'staff.delete') ? 'staff/employees' : 'staff'
  return {
    results: [
      ...hits(
        request.may('member_mgmt'),
        'staff',
        `/factory/${staff}?q={name}`,
        people,
        'phone',
        'group_name',
      ),
      ...hits(
        request.may('product.read'),
        'product',
        '/factory/products?q={name}',
        all('product'),
        'specification',
      ),
      ...hits(
        request.may('warehouse.read'),
        'material',
        '/factory/warehouse?tab=4&q={name}',
        all('material'),
        'spec',
      ),
      ...hits(isBoss(request), 'supplier', '/factory/suppliers', all('supplier'), 'contact_person', 'phone'),
      ...hits(isBoss(request), 'bom', '/factory/bom', all('bom_template'), 'description'),
    ],
  }
}

/** Endpoint for the search in the factory's data. */
export const addSearchRoutes = (api: Api) => api.get('/factory/search', search)
