/*
 * Chooses the icon for a ledger entry. Expenses are looked up by category name, then by emoji;
 * income is decided by its source first and by its category name second.
 */
import {
  BadgeJapaneseYen,
  Banknote,
  BriefcaseBusiness,
  CreditCard,
  Gift,
  House,
  type LucideIcon,
  NotebookText,
  Package,
  Phone,
  ReceiptText,
  ShieldPlus,
  ShoppingBag,
  ShoppingCart,
  Smile,
  Store,
  TrendingUp,
  Truck,
  Wallet,
} from '@lucide/vue'
import type { BookkeepingItem } from '@/core/model/bookkeeping'

/** Icons with the names and emojis of their categories. */
const ICONS: [icon: LucideIcon, categories: string][] = [
  [Store, '餐饮 吃饭 美食 🍜 🍔'],
  [Truck, '交通 🚗'],
  [ShoppingCart, '购物 🛒'],
  [Smile, '娱乐 🎮'],
  [ShieldPlus, '医疗 💊'],
  [House, '居住 🏠'],
  [NotebookText, '教育 📚'],
  [Phone, '通讯 📱'],
  [ShoppingBag, '服饰 👔'],
  [Package, '日用'],
  [Gift, '人情 奖金 🎁 🎉'],
  [CreditCard, '其他'],
  [BadgeJapaneseYen, '工资 💰'],
  [TrendingUp, '投资 📈'],
  [BriefcaseBusiness, '兼职'],
  [ReceiptText, '报销'],
  [Banknote, '其他收入 💵'],
]
/**
 * Compares whole words of the list, so 其他收入 finds Banknote and not the icon of 其他. An empty or
 * unknown category gives undefined, which lets the caller fall back.
 */
const iconFor = (category?: string | null) =>
  ICONS.find(([, categories]) => category && categories.split(' ').includes(category))?.[0]

/** The icon for an entry's category. Wages and unknown categories have icons of their own. */
export function entryIcon({ type, source, category_name, category_emoji }: BookkeepingItem): LucideIcon {
  if (type !== 'income') return iconFor(category_name) ?? iconFor(category_emoji) ?? CreditCard
  if (source === 'salary_paid') return Wallet
  // Automatic work entries skip the lookup, so they keep the wage icon whatever their category
  // says.
  return (source !== 'work_auto' && iconFor(category_name)) || BadgeJapaneseYen
}
