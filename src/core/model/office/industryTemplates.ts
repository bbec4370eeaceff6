/** The first products of a new factory, by industry. */
export interface IndustryTemplate {
  /**
   * Differs for each entry of `industryTemplates`, so it can identify the chosen one.
   */
  id: string
  name: string
  icon: string
  desc: string
  /**
   * `unit` may stand for many pieces: screws are counted in "千个", so a quantity of 2 means 2,000
   * screws.
   */
  products: Array<{ name: string; unit: string }>
}

/**
 * The last entry, `general`, describes itself as fit for all kinds of manufacturing, so its
 * products have neutral names, all counted in "个".
 */
export const industryTemplates: IndustryTemplate[] = [
  {
    id: 'furniture',
    name: '家具工厂',
    icon: '🪑',
    desc: '桌椅柜架生产加工',
    products: [
      { name: '实木餐桌', unit: '张' },
      { name: '办公椅', unit: '把' },
      { name: '书柜', unit: '个' },
      { name: '沙发', unit: '套' },
    ],
  },
  {
    id: 'clothing',
    name: '服装工厂',
    icon: '👕',
    desc: '服装制衣加工生产',
    products: [
      { name: 'T恤', unit: '件' },
      { name: '衬衫', unit: '件' },
      { name: '工装裤', unit: '条' },
      { name: '外套', unit: '件' },
    ],
  },
  {
    id: 'metal',
    name: '五金工厂',
    icon: '🔩',
    desc: '五金配件加工制造',
    products: [
      { name: '螺丝', unit: '千个' },
      { name: '合页', unit: '百个' },
      { name: '角码', unit: '百个' },
    ],
  },
  {
    id: 'general',
    name: '通用工厂',
    icon: '🏭',
    desc: '适用各类加工制造',
    products: [
      { name: '产品A', unit: '个' },
      { name: '产品B', unit: '个' },
      { name: '产品C', unit: '个' },
    ],
  },
]
