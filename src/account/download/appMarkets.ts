/** An app store, usually that of a phone maker. */
export interface AppMarket {
  key: 'huawei' | 'xiaomi' | 'oppo' | 'vivo' | 'yingyongbao'
  label: string
  short: string
  /** Opens the store's own app. */
  scheme?: string
  /** The application's own page in that store, once it has one. */
  detailUrl?: string
}

export const APP_MARKETS: AppMarket[] = [
  { key: 'huawei', label: '华为应用市场', short: '华为', scheme: 'appmarket://' },
  { key: 'xiaomi', label: '小米应用商店', short: '小米', scheme: 'mimarket://' },
  { key: 'oppo', label: 'OPPO 软件商店', short: 'OPPO', scheme: 'oaps://' },
  { key: 'vivo', label: 'vivo 应用商店', short: 'vivo', scheme: 'vivomarket://' },
  { key: 'yingyongbao', label: '腾讯应用宝', short: '应用宝' },
]

/** The first match applies. */
const BRANDS: [RegExp, AppMarket['key']][] = [
  [/huawei|honor|harmony/i, 'huawei'],
  [/xiaomi|redmi|poco|mix\s|\bmi\b/i, 'xiaomi'],
  [/oppo|oneplus|realme/i, 'oppo'],
  [/vivo|iqoo/i, 'vivo'],
]
/** Returns the key of the phone maker's app store, or undefined for other devices. */
export const detectPhoneBrand = (userAgent: string) => BRANDS.find(([rule]) => rule.test(userAgent))?.[1]
