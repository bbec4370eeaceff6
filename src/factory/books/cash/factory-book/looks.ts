import { bookkeepingApi } from '@/core/api/bookkeeping'
import { normalizeCategories } from '@/core/api/bookkeepingCategories'

/** Default icons by category name, for categories without an icon. */
export const defaultCategoryIcons = new Map(
  Object.entries({
    餐饮: '🍔',
    交通: '🚗',
    购物: '🛒',
    娱乐: '🎮',
    医疗: '💊',
    居住: '🏠',
    教育: '📚',
    通讯: '📱',
    服饰: '👔',
    日用: '🧹',
    人情: '🎁',
    其他: '📦',
    工资: '💰',
    奖金: '🎉',
    投资: '📈',
    兼职: '💼',
    报销: '📋',
    其他收入: '💵',
  }),
)

/** Loads the boss's own categories, which his personal ledger uses too, with their icons and colours. */
export const readCategories = async () =>
  normalizeCategories(await bookkeepingApi.getBookkeepingCategories(), defaultCategoryIcons)

/** Kinds of money accounts, in the order in which they are offered. */
export const BookkeepingAccountType: Record<string, { label: string; icon: string }> = {
  cash: { label: '现金', icon: '💵' },
  bank: { label: '银行卡', icon: '💳' },
  alipay: { label: '支付宝', icon: '🔵' },
  wechat: { label: '微信', icon: '🟢' },
  other: { label: '其他', icon: '💼' },
}

/** Label and icon of an account type. An unknown type is its own label. */
export const accountLook = (type: string, iconOfUnknown = '💳') =>
  BookkeepingAccountType[type] ?? { label: type, icon: iconOfUnknown }

export const isArchived = ({ status }: { status?: string }) => status === 'archived'
