import { localStore } from '@/platform/device/storage'
import { todayIsoDate } from '../format/dates'
import type { BookkeepingCategory, BookkeepingType } from '../model/bookkeeping'

const DEFAULT_LOOKS = new Map<string, string[]>(
  Object.entries({
    餐饮: ['🍜', '#FF6B6B'],
    交通: ['🚗', '#4ECDC4'],
    购物: ['🛒', '#FFD93D'],
    娱乐: ['🎮', '#6C5CE7'],
    医疗: ['💊', '#A8E6CF'],
    居住: ['🏠', '#FF8B94'],
    教育: ['📚', '#45B7D1'],
    通讯: ['📱', '#F39C12'],
    服饰: ['👔', '#E74C3C'],
    日用: ['🧹', '#2ECC71'],
    人情: ['🎁', '#9B59B6'],
    其他: ['📦', '#95A5A6'],
    工资: ['💰', '#27AE60'],
    奖金: ['🎉', '#F39C12'],
    投资: ['📈', '#3498DB'],
    兼职: ['💼', '#E67E22'],
    报销: ['📋', '#1ABC9C'],
    其他收入: ['💵', '#7F8C8D'],
  }),
)
const FALLBACK_LOOK = ['📦', '#3b82f6']

/**
 * Returns the categories that have a name, each with an emoji and a colour; empty if `list` isn't a list. A
 * category without an emoji gets the one in `ownEmojis` (by category name), otherwise a default.
 */
export function normalizeCategories(
  list: unknown,
  ownEmojis = new Map<string, string>(),
): BookkeepingCategory[] {
  if (!Array.isArray(list)) return []
  return (list as BookkeepingCategory[])
    .filter((category) => category?.name)
    .map((category) => {
      const [emoji, color] = DEFAULT_LOOKS.get(category.name) ?? FALLBACK_LOOK
      const sign = category.emoji || category.icon || ownEmojis.get(category.name) || emoji
      return { ...category, emoji: sign, icon: sign, color: category.color || color }
    })
}

/** The normalized income categories without wages, which work records add by themselves. */
export const incomeCategories = (list: unknown) =>
  normalizeCategories(list).filter(({ type, name }) => type === 'income' && name !== '工资')

/** The normalized expense categories. */
export const expenseCategories = (list: unknown) =>
  normalizeCategories(list).filter(({ type }) => type === 'expense')

const RECENT_COUNT = 4
const recentKey = (type: BookkeepingType) => `bk_recent_${type}`
const lastKey = (type: BookkeepingType) => `bk_last_${type}_cat`

function recentIds(type: BookkeepingType): number[] {
  const stored = localStore.getJson<unknown>(recentKey(type))
  return Array.isArray(stored) ? stored.filter((id) => id != null).slice(0, RECENT_COUNT) : []
}

/** Stores on this device which category the user chose, for `recentCategories` and `lastUsedCategory`. */
export function rememberCategoryUse(type: BookkeepingType, id?: number | string | null) {
  if (id == null || id === '') return
  const used = Number(id)
  localStore.set(lastKey(type), String(used))
  localStore.setJson(
    recentKey(type),
    [used, ...recentIds(type).filter((other) => Number(other) !== used)].slice(0, RECENT_COUNT),
  )
}

/**
 * Up to four categories that the user chose last on this device, the latest first. Deleted ones are left out.
 */
export const recentCategories = (categories: BookkeepingCategory[], type: BookkeepingType) =>
  recentIds(type).flatMap((id) => categories.find((category) => Number(category.id) === Number(id)) ?? [])

/** Id of the category that the user chose last on this device, or null. */
export const lastUsedCategory = (type: BookkeepingType) => Number(localStore.get(lastKey(type))) || null

/**
 * "今天" for today or without a date, otherwise month and day: "3月7日". Other texts than dates are returned
 * unchanged.
 */
export function friendlyDateLabel(date?: string | null): string {
  if (!date || date === todayIsoDate()) return '今天'
  const [year, month, day] = date.split('-').map(Number)
  return year && month && day ? `${month}月${day}日` : date
}
