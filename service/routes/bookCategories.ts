/*
 * Keeps each user's income and expense categories and checks the category chosen for a new entry.
 * Presets are created on demand by categoriesOf, so code that needs them goes through that
 * function instead of reading the rows itself. The is_system flag tells presets from the user's
 * own categories, and both check and beforeDelete rely on it to protect them.
 */
import type { BookkeepingCategory, BookkeepingCategoryFields } from '../../src/core/model/bookkeeping'
import type { Api, ApiRequest } from '../api'
import type { EntryType } from './book'
import type { Database, StoredForm } from '../database'
import { number, text } from '../fields'
import { refuse } from '../refusal'
import { type StoredFields, resource } from '../resource'

declare module '../database' {
  interface Kinds {
    book_category: StoredForm<
      BookkeepingCategoryFields & Omit<BookkeepingCategory, 'id' | 'emoji' | 'is_protected'>,
      CategoryFields
    >
  }
}

interface CategoryFields {
  user_id: number
  name: string
  type: EntryType
  icon: string | null
  color: string | null
  sort_order: number
  is_system: 0 | 1
}

const PRESETS: Record<EntryType, string> = {
  expense: '🍜餐饮 🚗交通 🛒购物 🎮娱乐 💊医疗 🏠居住 📚教育 📱通讯 👔服饰 🧹日用 🎁人情 📦其他',
  income: '💰工资 🎉奖金 📈投资 💼兼职 📋报销 💵其他收入',
}

/**
 * A user's categories. The first call creates the presets, of which the user can only change look and order.
 */
export function categoriesOf(db: Database, userId: number) {
  const own = { user_id: userId }
  const found = () => db.find('book_category', own)
  const begin = () => {
    // Checked again inside db.atomically, in case the presets were added after the first check.
    if (found().length) return
    for (const type of ['expense', 'income'] as const)
      for (const [sort_order, preset] of PRESETS[type].split(' ').entries()) {
        // Destructuring a string takes whole code points, so the emoji isn't cut in half: "🍜餐饮"
        // gives "🍜" and "餐饮". A new preset needs an emoji of one code point and a name without
        // spaces.
        const [icon, ...name] = preset
        const look = { icon: icon!, color: null, sort_order, is_system: 1 as const }
        db.insert('book_category', { ...own, name: name.join(''), type, ...look })
      }
  }
  if (!found().length) db.atomically(begin)
  return found().sort((a, b) => a.type.localeCompare(b.type) || a.sort_order - b.sort_order || a.id - b.id)
}

/**
 * Returns the user's category with this id, or refuses the request if there is none of this type. For a
 * queued entry, the category may have been deleted meanwhile.
 */
export function requestedCategory(request: ApiRequest, type: EntryType, id: unknown) {
  // Called only for its effect: it creates the presets if the user has no categories yet.
  categoriesOf(request.db, request.user.id)
  const category = request.rowAtEntry('book_category', number(id))
  return category?.user_id === request.user.id && category.type === type ? category : refuse('请选择分类')
}

/** Categories of a person's ledger. */
export function addCategoryRoutes(api: Api) {
  api.get('/bookkeeping/categories', ({ db, user }) => categoriesOf(db, user.id))
  api.post('/bookkeeping/categories/reorder', (request) => {
    const { items } = request.body
    const places = new Map((Array.isArray(items) ? items : []).map((item) => [item?.id, item?.sort_order]))
    // Looping over the user's own categories means that ids of other users in the request have no
    // effect.
    for (const { id } of categoriesOf(request.db, request.user.id)) {
      const place = number(places.get(id))
      if (place >= 0) request.db.change('book_category', id, { sort_order: place })
    }
    return categoriesOf(request.db, request.user.id)
  })
  resource(api, '/bookkeeping/categories', 'book_category', {
    of: 'user',
    check(fields, request, before): StoredFields<CategoryFields> {
      const look = { icon: text(fields.icon, 'word') || null, color: text(fields.color, 'role') || null }
      // Everything except icon and color comes from the stored row, so a new name sent for a
      // preset is ignored.
      if (before?.is_system) return { ...before, ...look }
      const type = fields.type === 'income' ? 'income' : 'expense'
      const name = text(fields.name, 'sign') || refuse('请输入分类名称')
      // Leaves out the category itself, so it can be saved under its old name. The count also
      // gives a new category its place: after the 12 expense presets, numbered 0 to 11, it gets
      // 12.
      const others = categoriesOf(request.db, request.user.id).filter(
        (each) => each.type === type && each.id !== before?.id,
      )
      if (others.some((each) => each.name === name)) refuse('已有同名分类')
      return { name, type, ...look, sort_order: before?.sort_order ?? others.length, is_system: 0 }
    },
    beforeDelete: (row) => row.is_system && refuse('系统预设不可删除'),
  })
}
